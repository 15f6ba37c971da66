/*
 * Draws a round avatar with the picture from `src`, or with the fallback when `src` is missing or
 * empty.
 */
import { classNames } from '../../lib/class-names';

const SIZES = { sm: 'size-8 text-xs', md: 'size-10 text-sm', lg: 'size-12 text-base' };

interface AvatarProps {
  src?: string;
  /** Shown where there is no picture. */
  fallback: string;
  size?: keyof typeof SIZES;
  variant?: 'default' | 'primary';
}

/**
 * The picture has an empty `alt`, so screen readers skip it; the name has to stand in text nearby.
 */
export function Avatar({ src, fallback, size = 'md', variant = 'default' }: AvatarProps) {
  return (
    <span
      className={classNames(
        'inline-grid shrink-0 place-items-center overflow-hidden rounded-full font-medium select-none',
        SIZES[size],
        variant === 'primary' ? 'bg-primary text-primary-foreground' : 'bg-muted text-muted-foreground',
      )}
    >
      {src ? <img src={src} alt="" className="size-full object-cover" /> : fallback}
    </span>
  );
}
