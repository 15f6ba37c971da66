import { useEffect, useState } from 'react';

/** The incubating skills by project name, and a function that replaces those of one project. */
export function useIncubatingSkills(projects: string[]) {
  const [incubating, setIncubating] = useState<ReadonlyMap<string, string[]>>(new Map());
  const replaceIncubating = (project: string, skills: string[]) =>
    setIncubating((known) => new Map(known).set(project, skills));
  const names = JSON.stringify(projects); // a stable effect dependency: the array is new with every render

  useEffect(() => {
    if (names === '[]') return;
    let isCurrent = true;
    const askFor = async (project: string): Promise<[string, string[]]> => {
      const skills = await window.api.incubatingGet(project).catch(() => []);
      return [project, Array.isArray(skills) ? skills : []];
    };
    void Promise.all((JSON.parse(names) as string[]).map(askFor)).then(
      (entries) => isCurrent && setIncubating(new Map(entries)),
    );
    return () => {
      isCurrent = false;
    };
  }, [names]);
  return [incubating, replaceIncubating] as const;
}
