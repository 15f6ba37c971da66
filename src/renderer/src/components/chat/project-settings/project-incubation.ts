import { createStore } from 'zustand';

import type { IncubationProgress, SkillListItem } from '../../../../../shared/types/skills';

export interface IncubationState {
  skills: SkillListItem[];
  /** The ids of the skills that may evolve in the project, in the order of their sockets. */
  incubating: string[];
  progress: Record<string, IncubationProgress>;
  focusedId: string | null;
  loading: boolean;
}

export type ProjectIncubation = ReturnType<typeof openIncubation>;

/**
 * What the sheet knows of one project, and the only way to change it. Loads and changes take their turns: a change that
 * comes during a load goes by what that has found. Another project has its own, so late answers cannot mix.
 */
export function openIncubation(project: string, kept?: Pick<IncubationState, 'skills' | 'focusedId'>) {
  const store = createStore<IncubationState>(() => ({
    skills: [],
    incubating: [],
    progress: {},
    focusedId: null,
    loading: false,
    ...kept,
  }));
  /** False when the stored list could not be read: saving a new one would wipe it out. */
  let isKnown = false;
  let lastTurn: Promise<unknown> = Promise.resolve();
  function inTurn<Answer>(step: () => Answer | Promise<Answer>): Promise<Answer> {
    const turn = lastTurn.then(step);
    lastTurn = turn;
    return turn;
  }

  const load = () =>
    inTurn(async () => {
      store.setState({ loading: true });
      try {
        const answers = await Promise.all([window.api.skillList(), window.api.incubatingGet(project)]);
        const [skills, incubating] = answers.map(listOr) as typeof answers;
        const { focusedId } = store.getState();
        const isThere = focusedId !== null && incubating.includes(focusedId);
        store.setState({ skills, incubating, focusedId: isThere ? focusedId : (incubating[0] ?? null) });
        isKnown = true;
        const progress = await window.api.incubatingProgress(project).catch(() => ({}));
        store.setState({ progress: progress ?? {} });
      } catch {
        isKnown = false;
        store.setState({ skills: [], incubating: [], progress: {}, focusedId: null });
      }
      store.setState({ loading: false });
    });

  /** Shows the change at once. Answers the new list when it is stored, and nothing when there is none. */
  async function change(
    next: (state: IncubationState) => Partial<IncubationState>,
  ): Promise<string[] | null> {
    const saving = await inTurn(() => {
      const { incubating } = next(store.getState());
      if (!isKnown || !incubating) return null;
      store.setState(next);
      return { incubating, stored: window.api.incubatingSet(project, incubating) };
    });
    if (!saving) return null;
    try {
      await saving.stored;
    } catch {
      await load();
      return null;
    }
    const progress = await window.api.incubatingProgress(project).catch(() => null);
    if (progress) store.setState({ progress });
    return saving.incubating;
  }

  const add = (id: string) =>
    change(({ incubating }) =>
      incubating.includes(id) ? {} : { incubating: [...incubating, id], focusedId: id },
    );
  const remove = (id: string) =>
    change((state) => {
      const incubating = state.incubating.filter((other) => other !== id);
      return { incubating, focusedId: state.focusedId === id ? (incubating[0] ?? null) : state.focusedId };
    });
  const focus = (id: string) => store.setState({ focusedId: id });

  return { project, store, load, add, remove, focus };
}

const listOr = (answer: unknown) => (Array.isArray(answer) ? answer : []);
