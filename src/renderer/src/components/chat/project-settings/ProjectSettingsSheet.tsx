/*
 * Shows the project dialog in which skills are moved in and out of incubation, beside an egg that
 * reflects them. `useIncubation` supplies the store for the current project and loads it on
 * opening, and the sheet renders that store's state. Adding goes from a codex card through
 * `socket`, which flies a spark first, and then through `store`, which waits for the save and
 * reports the new list; removing goes straight to `store`. `useFrame` holds the overlay element
 * that the animations and the search for a spark's target share, and its `close` animates before
 * the owner is asked to unset `open`.
 */
import './hatchery.css';
import { Egg, Search, X, Zap } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { lazy, Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';

import type { SkillListItem } from '../../../../../shared/types/skills';
import { useText } from '../../../lib/language';
import { returnFocus } from '../../../lib/return-focus';
import { usePresetWords } from '../../skills/use-preset-words';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { Collapsible } from '../../ui/Collapsible';
import { isToast } from '../../ui/Dialog';
import { Input } from '../../ui/Input';
import { FocusedSkillCard } from './FocusedSkillCard';
import { IncubationNest } from './IncubationNest';
import { openIncubation } from './project-incubation';
import { flySpark, playClosing, playOpening, ringField, shake } from './sheet-motion';
import { TEXT } from './sheet-texts';
import { SkillCodex } from './SkillCodex';

/** Lazy loading: the 3D library is large, so it is fetched when a sheet is first opened. */
const IncubationEgg3D = lazy(async () => {
  const { IncubationEgg3D: Egg3D } = await import('./egg/IncubationEgg3D');
  // `lazy` needs a module with a default export, while the egg is a named one, so it is repackaged
  // here.
  return { default: Egg3D };
});

interface ProjectSettingsSheetProps {
  /** The project's folder under "1. Project". */
  projectName: string | null;
  /**
   * The owner holds this value. The X button and Radix's own requests go through `close`; setting
   * it to false from outside skips `playClosing`.
   */
  open: boolean;
  /** Called with false after the closing animation. */
  onOpenChange: (open: boolean) => void;
  /** Called with every list that has been saved. */
  onIncubationChange?: (projectName: string, skillIds: string[]) => void;
}

/** Chooses the skills that the agent may improve while it works in a project. Every change is saved at once. */
export function ProjectSettingsSheet({
  projectName,
  open,
  onOpenChange,
  onIncubationChange,
}: ProjectSettingsSheetProps) {
  const text = useText(TEXT);
  const incubation = useIncubation(projectName, open);
  // The raw list stays in `state.skills`, which leaves the name `skills` free for the result of
  // `usePresetWords` that everything below works with.
  const { incubating, progress, focusedId, loading, ...state } = useStore(incubation.store);
  const skills = usePresetWords(state.skills);
  const [query, setQuery] = useState('');
  const opener = useRef<Element | null>(null);
  const search = useRef<HTMLInputElement>(null);
  const { frame, attachFrame, close, sparks } = useFrame(onOpenChange);

  const skillMap = useMemo(() => new Map(skills.map((skill) => [skill.id, skill])), [skills]);
  const available = useMemo(() => findAvailable(skills, incubating, query), [skills, incubating, query]);
  // Undefined both when nothing is focused and when the focused id is not in the list.
  const focused = focusedId === null ? undefined : skillMap.get(focusedId);
  // Sums over every entry in `progress`, whichever skill is focused: version counts of 2 and 1
  // give the egg a `crackCount` of 3.
  const evolutions = Object.values(progress).reduce((sum, { versionCount }) => sum + versionCount, 0);

  // `incubation` is the one from the render in which the action started, so a list that arrives
  // after a switch of project is still reported under its own project. A null result reports
  // nothing.
  const store = async (saving: Promise<string[] | null>) => {
    const ids = await saving;
    if (ids) onIncubationChange?.(incubation.project, ids);
  };
  const socket = (id: string, card: HTMLElement | null) => {
    const veil = frame.current;
    const emptySocket = veil?.querySelector('[data-empty-socket]');
    // Without a card or an empty socket there is no path to fly, so the skill is added at once.
    if (!veil || !card || !emptySocket) return void store(incubation.add(id));
    // `putOut` gets its value only when `flySpark` returns, so this callback must not run during
    // that call.
    const putOut = flySpark(veil, card, emptySocket, () => {
      sparks.delete(putOut);
      // Acts only if the focus is inside this card, so a user who moved to another control during
      // the flight is not pulled away. It has to precede `add`, because `findAvailable` drops the
      // card once its id is in `incubating`.
      if (card.contains(document.activeElement)) focusBeside(card, search.current);
      void store(incubation.add(id));
      const modal = modalIn(veil);
      if (modal) shake(modal);
    });
    // Registered so that `useFrame` can stop the flight on unmount; the callback above takes it
    // out again on landing.
    sparks.add(putOut);
  };
  const promptForSkill = () => {
    search.current?.focus();
    if (search.current?.parentElement) ringField(search.current.parentElement);
  };

  return (
    <Radix.Root open={open} onOpenChange={(next) => next || void close()}>
      <Radix.Portal>
        <Radix.Overlay ref={attachFrame} className="ui-backdrop grid grid-cols-1 place-items-center p-4">
          <Radix.Content
            className="ui-dialog h-140 max-w-215"
            aria-describedby={undefined}
            onOpenAutoFocus={(event) => {
              event.preventDefault();
              // Read before the next line moves the focus; afterwards this would be the search
              // field, and closing could not return to the opener.
              opener.current = document.activeElement;
              search.current?.focus({ preventScroll: true });
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              returnFocus(opener.current);
            }}
            onEscapeKeyDown={(event) => event.isComposing && event.preventDefault()}
            onInteractOutside={(event) => isToast(event.target) && event.preventDefault()}
            onKeyDown={(event) => event.stopPropagation()} // no window shortcuts behind the dialog
          >
            <header className="flex items-center gap-2.5 border-b py-2.5 pr-3 pl-4">
              <span
                className="size-2 shrink-0 animate-pulse rounded-full bg-primary [animation-iteration-count:5]"
                aria-hidden
              />
              <Radix.Title className="truncate text-base font-semibold">{text.title}</Radix.Title>
              {projectName && (
                <Badge tone="primary" className="max-w-37.5 min-w-0 shrink">
                  <span className="truncate">{projectName}</span>
                </Badge>
              )}
              <IconButton label={text.close} className="ml-auto size-7" onClick={() => void close()}>
                <X />
              </IconButton>
            </header>
            <div className="grid min-h-0 flex-1 gap-4 auto-rows-max grid-cols-1 overflow-y-auto p-4 md:grid-cols-[340px_minmax(0,1fr)] md:grid-rows-[minmax(0,1fr)] md:overflow-visible">
              <div className="flex min-h-0 flex-col gap-3">
                <div className="hatchery-stage">
                  <i className="top-2 left-2" />
                  <i className="top-2 right-2 rotate-90" />
                  <i className="right-2 bottom-2 rotate-180" />
                  <i className="bottom-2 left-2 -rotate-90" />
                  <Suspense>
                    <IncubationEgg3D
                      state={incubating.length > 0 ? 'incubating' : 'empty'}
                      activeKey={incubating.join(',') || 'empty'}
                      crackCount={evolutions}
                      className="relative h-full animate-fade-in"
                    />
                  </Suspense>
                </div>
                <FocusedSkillCard
                  loading={loading}
                  skill={focused}
                  evolutionCount={(focused && progress[focused.id]?.versionCount) ?? 0}
                />
              </div>
              <div className="flex min-h-0 flex-col gap-3">
                <h3 className="flex items-center gap-1.5 text-sm font-medium">
                  <Zap className="size-3.5 text-primary" aria-hidden />
                  {text.sockets} <span className="text-faint tabular-nums">({incubating.length})</span>
                </h3>
                <div className="-m-2 shrink-0 p-2 md:max-h-44 md:overflow-y-auto">
                  <IncubationNest
                    {...{ incubating, skillMap, focusedId }}
                    onFocus={incubation.focus}
                    onRemove={(id) => void store(incubation.remove(id))}
                    onAddClick={promptForSkill}
                  />
                </div>
                <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5 border-t pt-3">
                  <h3 className="text-sm font-medium">{text.codex}</h3>
                  <div className="relative ml-auto w-44">
                    <Search
                      className="pointer-events-none absolute top-2 left-2 size-3.5 text-faint"
                      aria-hidden
                    />
                    <Input
                      ref={search}
                      className="h-7.5 pl-7"
                      value={query}
                      placeholder={text.search}
                      aria-label={text.search}
                      onChange={({ target }) => setQuery(target.value)}
                    />
                  </div>
                </div>
                <div className="min-h-0 flex-1 md:-mr-3 md:overflow-y-auto md:pr-0.5 md:[scrollbar-gutter:stable]">
                  <SkillCodex
                    skills={loading ? [] : available}
                    placeholder={loading ? text.loading : skills.length === 0 ? text.noSkills : text.noMatch}
                    onSocket={socket}
                  />
                </div>
                <Collapsible
                  className="shrink-0 text-xs text-muted-foreground"
                  title={
                    <span className="flex items-center gap-1.5 text-xs">
                      <Egg className="size-3.5" aria-hidden />
                      {text.question}
                    </span>
                  }
                >
                  <p className="pt-1 pl-5">{text.explanation}</p>
                </Collapsible>
              </div>
            </div>
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** Loads whenever the sheet opens; the last state stays visible until then. */
function useIncubation(projectName: string | null, open: boolean) {
  const [incubation, setIncubation] = useState(() => openIncubation(projectName ?? ''));
  // Switches during render, so React renders again with the new incubation before it shows the old
  // one under the new name. The comparison stops this from looping, which requires
  // `openIncubation` to keep the given name as `project`. A null name switches nothing.
  if (projectName && projectName !== incubation.project) {
    // Only the skills and the focus carry over; `incubating` and `progress` belong to the old
    // project and must not appear under the new one.
    const { skills, focusedId } = incubation.store.getState();
    setIncubation(openIncubation(projectName, { skills, focusedId }));
  }
  // Runs on each opening and also when the project changes while the sheet is open, since a switch
  // brings a new `incubation` object.
  useEffect(() => {
    if (open && incubation.project) void incubation.load();
  }, [open, incubation]);
  return incubation;
}

/** The overlay with the dialog, its opening and closing animations, and the running spark animations. */
function useFrame(onOpenChange: (open: boolean) => void) {
  const frame = useRef<HTMLDivElement>(null);
  // One mutable set for the life of the component. Its identity stays the same, so the cleanup
  // below waits for the unmount, and changing its content causes no render.
  const [sparks] = useState(() => new Set<() => void>());
  const isClosing = useRef(false);
  useEffect(() => () => sparks.forEach((putOut) => putOut()), [sparks]);

  // Must keep its identity: React detaches and reattaches a ref callback that changes, which would
  // replay the opening animation and clear `isClosing` on a mere re-render.
  const attachFrame = useCallback((veil: HTMLDivElement | null) => {
    frame.current = veil;
    isClosing.current = false;
    const modal = modalIn(veil);
    if (veil && modal) playOpening(veil, modal);
  }, []);
  const close = async () => {
    // Escape, a click outside and the X button can all arrive while the animation runs; only the
    // first one counts.
    if (isClosing.current) return;
    isClosing.current = true;
    const veil = frame.current;
    const modal = modalIn(veil);
    if (veil && modal) await playClosing(veil, modal);
    // During the wait the overlay may have gone or been mounted anew, for instance if the owner
    // closed and reopened the sheet. This closing is then out of date and must not shut the new
    // one.
    if (frame.current === veil) onOpenChange(false);
  };
  return { frame, attachFrame, close, sparks };
}

/**
 * Relies on the role that Radix gives its content. The result is undefined without a veil and null
 * without a match, so callers test for truthiness.
 */
const modalIn = (veil: HTMLElement | null) => veil?.querySelector<HTMLElement>('[role=dialog]');

/** Moves the focus to a neighbour before the card is removed; the focus would be lost with it. */
function focusBeside(card: HTMLElement, otherwise: HTMLElement | null): void {
  const next = card.nextElementSibling ?? card.previousElementSibling;
  // The last card passes the focus to the one before it; an only card, or one whose neighbour has
  // no button, passes it to `otherwise`.
  (next?.querySelector('button') ?? otherwise)?.focus();
}

function findAvailable(skills: SkillListItem[], incubating: string[], query: string): SkillListItem[] {
  const wanted = query.trim().toLowerCase();
  // The line break keeps a match from spanning both fields: "database" does not find a skill named
  // "Data" with the description "base tools". A blank query matches every skill that is not
  // incubating.
  return skills.filter(
    ({ id, name, description }) =>
      !incubating.includes(id) && `${name}\n${description ?? ''}`.toLowerCase().includes(wanted),
  );
}
