import { useEffect, useState } from 'react';

/** The skills that grow in each of the projects, by the project's name, and how to tell of a project's new ones. */
export function useIncubatingSkills(projects: string[]) {
  const [incubating, setIncubating] = useState<ReadonlyMap<string, string[]>>(new Map());
  const replaceIncubating = (project: string, skills: string[]) =>
    setIncubating((known) => new Map(known).set(project, skills));
  const names = JSON.stringify(projects); // the same names are the same list, however often they are gathered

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
