/*
 * Shows an option's label and, if it has one, its description underneath.
 */
import type { HilOption } from '../../../../../../shared/types/messages';

export const ChoiceText = ({ label, description }: HilOption) => (
  <span className="min-w-0">
    {label}
    {description && <span className="block text-xs text-muted-foreground">{description}</span>}
  </span>
);
