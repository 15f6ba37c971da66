import { findIconData } from './provider-icon-data';

interface ProviderIconProps {
  /** The id of a preset; empty for a provider without one. */
  providerId: string;
  size?: number;
  className?: string;
}

/** A provider's logo in the colour of the text around it, or a ring with its first letter. */
export function ProviderIcon({ providerId, size = 16, className }: ProviderIconProps) {
  const icon = findIconData(providerId);
  const box = { width: size, height: size, className, 'aria-hidden': true };
  if (icon) {
    return (
      <svg viewBox={icon.vb ?? '0 0 24 24'} {...box}>
        <path d={icon.d} fill="currentColor" />
      </svg>
    );
  }
  return (
    <svg viewBox="0 0 24 24" fill="none" {...box}>
      <circle cx="12" cy="12" r="10" stroke="currentColor" strokeWidth="1.5" opacity="0.4" />
      {providerId && (
        <text x="12" y="16" textAnchor="middle" fontSize="12" fontWeight="600" fill="currentColor">
          {providerId.charAt(0).toUpperCase()}
        </text>
      )}
    </svg>
  );
}
