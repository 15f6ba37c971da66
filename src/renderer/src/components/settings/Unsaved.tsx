import { useText } from '../../lib/language';
import { NOT_SAVED } from '../ui/Input';

/** Beside a choice or a switch that waits for "Save". A field with text says so itself, by its property `stored`. */
export const Unsaved = () => (
  <p role="status" className="text-xs text-warning">
    {useText(NOT_SAVED)}
  </p>
);
