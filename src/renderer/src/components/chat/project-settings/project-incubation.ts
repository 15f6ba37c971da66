import { createStore } from 'zustand';

import { createTaskQueue } from '../../../../../shared/task-queue';
import type { IncubationProgress, SkillListItem } from '../../../../../shared/types/skills';

export interface IncubationState {
  skills: SkillListItem[];
  /** The ids of the skills that may evolve in the project, in the order of their sockets. */
  incubating: string[];
  progress: Record<string, IncubationProgress>;
  focusedId: string | null;
  loading: boolean;
}

/**
 * State of the incubating skills of one project. Loads and changes run one after another in a queue, so that a change
 * during a load applies to the loaded list. Each project has its own store, so late responses cannot mix.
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
  /** False when the stored list could not be read: saving a new one would overwrite it. */
  let isKnown = false;
  const enqueue = createTaskQueue();

  const load = () =>
    enqueue(async () => {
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

  /**
   * Optimistic update: shows the change at once. Returns the new list when it is saved, and null when nothing was
   * saved.
   */
  async function change(
    next: (state: IncubationState) => Partial<IncubationState>,
  ): Promise<string[] | null> {
    const saving = await enqueue(() => {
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
