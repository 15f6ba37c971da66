/*
 * Provides the button, search field and grouped list that the skill and tool selectors share.
 * ChipSelector keeps the open state and the query; ChoiceList asks find for the groups on each
 * render, draws them and lets useHighlight move through the entries that can be chosen. The item
 * type stays generic: toChoice says how an item looks and whether it is off, and onChoose gets the
 * item itself back.
 */
import { ChevronDown, Search } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';

import { classNames } from '../../../../lib/class-names';
import { Button } from '../../../ui/Button';
import { Popover } from '../../../ui/Popover';
import { ListGroup } from '../popovers/ListGroup';
import { useHighlight } from '../popovers/useHighlight';

interface ChoiceGroup<Item> {
  /**
   * Also the React key of the group, so the labels in one result must differ.
   */
  label: string;
  items: Item[];
}

interface Choice {
  /**
   * Shown, and used as the React key, so it must be unique within its group.
   */
  name: string;
  description: string;
  /** Shown as disabled. */
  isOff: boolean;
}

interface ChipSelectorProps<Item> {
  icon: ReactNode;
  label: string;
  placeholder: string;
  nothingFound: string;
  /**
   * Gets the query as typed, also when it is empty, and may return empty groups. It runs while
   * rendering, so it must have no side effects.
   */
  find: (query: string) => ChoiceGroup<Item>[];
  toChoice: (item: Item) => Choice;
  onChoose: (item: Item) => void;
}

/** Toolbar button with a searchable list; the chosen entry is inserted as a chip. */
export function ChipSelector<Item>({ icon, label, onChoose, ...list }: ChipSelectorProps<Item>) {
  const [isOpen, setIsOpen] = useState(false);
  // Kept above the list, so a query outlives closing without a choice; only choosing an entry
  // clears it.
  const [query, setQuery] = useState('');
  // Escape during an IME composition belongs to the input method: preventing the default keeps the
  // popover open.
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      onEscapeKeyDown={(event) => event.isComposing && event.preventDefault()}
      side="top"
      className="flex max-h-[min(21rem,var(--radix-popover-content-available-height))] w-80 flex-col p-0"
      trigger={
        <Button variant="ghost" size="sm" className="px-2 text-xs">
          {icon} {label}
          <ChevronDown
            className={classNames('transition-transform @max-md:hidden', isOpen && 'rotate-180')}
          />
        </Button>
      }
    >
      <ChoiceList
        {...list}
        query={query}
        onQueryChange={setQuery}
        onChoose={(item) => {
          onChoose(item);
          setIsOpen(false);
          setQuery('');
        }}
      />
    </Popover>
  );
}

interface ChoiceListProps<Item> extends Omit<ChipSelectorProps<Item>, 'icon' | 'label'> {
  query: string;
  onQueryChange: (query: string) => void;
}

function ChoiceList<Item>({
  placeholder,
  nothingFound,
  find,
  toChoice,
  query,
  onQueryChange,
  onChoose,
}: ChoiceListProps<Item>) {
  const listId = useId();
  // Without this a group with no match would leave a bare heading, and "nothing found" would not
  // appear.
  const groups = find(query).filter(({ items }) => items.length > 0);
  // The entries that keyboard and highlight count, across all groups. With a and b in the first
  // group, b being off, and c in the second, this is [a, c]: c has index 1, and the arrow goes
  // from a straight to c.
  const offered = groups.flatMap(({ items }) => items.filter((item) => !toChoice(item).isOff));
  const choose = (index: number) => {
    const item = offered[index];
    if (item) onChoose(item);
  };
  // No onClose here, as the popover deals with Escape itself.
  const { entryProps, activeId } = useHighlight(offered.length, choose, { query });

  return (
    <>
      <label className="flex h-9 shrink-0 items-center gap-2 border-b px-3 text-muted-foreground">
        <Search className="size-3.5" />
        <input
          value={query}
          placeholder={placeholder}
          role="combobox"
          aria-label={placeholder}
          aria-expanded={groups.length > 0}
          aria-controls={listId}
          aria-activedescendant={activeId}
          spellCheck={false}
          onChange={(event) => onQueryChange(event.target.value)}
          className="min-w-0 flex-1 bg-transparent text-foreground outline-none"
        />
      </label>
      {groups.length === 0 && (
        <p role="status" className="px-3 py-5 text-center text-muted-foreground">
          {nothingFound}
        </p>
      )}
      <div
        id={listId}
        role="listbox"
        aria-label={placeholder}
        hidden={groups.length === 0}
        className="min-h-0 overflow-y-auto p-1"
      >
        {groups.map((group) => (
          <ListGroup key={group.label} label={group.label}>
            {group.items.map((item) => {
              const { name, description, isOff } = toChoice(item);
              // A disabled entry gets no entryProps, hence no id, click or highlight. For the
              // others indexOf compares by identity, so an item may stand in one group only: a
              // second copy would get the index and the id of the first.
              return (
                <div
                  key={name}
                  className={classNames(
                    'ui-menu-item block data-highlighted:bg-primary/12',
                    isOff && 'cursor-not-allowed opacity-45',
                  )}
                  {...(isOff
                    ? { role: 'option', 'aria-disabled': true, 'aria-selected': false }
                    : entryProps(offered.indexOf(item)))}
                >
                  <div className="truncate">{name}</div>
                  {description && <div className="truncate text-xs text-faint">{description}</div>}
                </div>
              );
            })}
          </ListGroup>
        ))}
      </div>
    </>
  );
}
