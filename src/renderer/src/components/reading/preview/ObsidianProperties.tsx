/*
 * Shows the properties of a note as a list that can be folded, one row for each key with an icon
 * for the type of its value. The type comes from getPropertyType, which looks at the value alone,
 * so the icon and the way a date is drawn agree. The rows follow the order of the map.
 */
import {
  Calendar,
  ChevronRight,
  Hash,
  type LucideIcon,
  SquareCheck,
  Tags,
  TextAlignStart,
} from 'lucide-react';
import { useState } from 'react';

import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { type Properties, type PropertyType, type PropertyValue, getPropertyType } from './frontmatter';

const TITLE = { en: 'Properties', zh: '属性' };
/**
 * The Record type makes the compiler demand an icon for each property type, also for one that is
 * added later.
 */
const ICONS: Record<PropertyType, LucideIcon> = {
  boolean: SquareCheck,
  number: Hash,
  list: Tags,
  date: Calendar,
  text: TextAlignStart,
};

export function PropertyIcon({ type }: { type: PropertyType }) {
  // The capital letter matters: JSX takes a lower-case name for an HTML tag.
  const Icon = ICONS[type];
  return <Icon className="size-3.5 shrink-0 text-faint" />;
}

/** The properties (frontmatter) of a note, shown above its text. */
export function ObsidianProperties({ properties }: { properties: Properties }) {
  const title = useText(TITLE);
  // Folding lasts as long as the component is mounted; another file in the preview panel begins
  // unfolded.
  const [isOpen, setIsOpen] = useState(true);
  // Comes after the hooks, since React needs the same hooks in the same order at each render.
  if (properties.size === 0) return null;
  return (
    <section className="mb-6 rounded-lg border bg-panel text-sm select-none">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex w-full items-center gap-1.5 rounded-lg px-3 py-2 text-xs font-medium text-muted-foreground hover:text-foreground"
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronRight className={`size-3.5 transition-[rotate] duration-base ${isOpen ? 'rotate-90' : ''}`} />
        {title}
        <Badge>{properties.size}</Badge>
      </button>
      {isOpen && (
        <dl className="border-t px-3 py-1.5">
          {[...properties].map(([key, value]) => (
            <div key={key} className="flex flex-wrap items-start gap-x-3 gap-y-0.5 py-1">
              <dt
                className="flex w-30 shrink-0 items-center gap-2 text-muted-foreground lg:w-[150px]"
                data-tip={key}
              >
                <PropertyIcon type={getPropertyType(value)} />
                <span className="truncate">{key}</span>
              </dt>
              <dd className="min-w-28 flex-1 wrap-anywhere">
                <Value value={value} />
              </dd>
            </div>
          ))}
        </dl>
      )}
    </section>
  );
}

/**
 * Lists go first, then booleans and dates; what is left is given to React, which prints strings
 * and numbers as they are.
 */
function Value({ value }: { value: PropertyValue }) {
  if (Array.isArray(value)) {
    // Empty items get no badge. String() is needed for items such as true, which React would not
    // print. Items may repeat, so the index is the key.
    return (
      <span className="flex flex-wrap gap-1">
        {value.map((item, index) => item !== '' && <Badge key={index}>{String(item)}</Badge>)}
      </span>
    );
  }
  // React prints nothing for true or false, hence a checkbox, which is disabled because the
  // preview does not edit the note.
  if (typeof value === 'boolean')
    return <input type="checkbox" className="ui-checkbox" checked={value} disabled readOnly />;
  if (getPropertyType(value) === 'date')
    return <span className="font-mono text-xs text-muted-foreground">{value}</span>;
  return value;
}
