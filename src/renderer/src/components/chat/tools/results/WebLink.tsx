import { ExternalLink } from 'lucide-react';

import { classNames } from '../../../../lib/class-names';

interface WebLinkProps {
  url: string;
  text: string;
  className?: string;
}

/** Link to a web page, opened in the system's browser. Any other URL is shown as plain text. */
export function WebLink({ url, text, className }: WebLinkProps) {
  const address = /^https?:/i.test(url) ? url : undefined;
  return (
    <a
      href={address}
      target="_blank"
      rel="noreferrer"
      className={classNames(
        'inline-flex max-w-full min-w-0 items-center gap-1',
        address && 'text-primary hover:underline',
        className,
      )}
    >
      <span className="truncate">{text}</span>
      {address && <ExternalLink className="size-3 opacity-60" />}
    </a>
  );
}
