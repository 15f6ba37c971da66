import { editFrontmatter, type FrontmatterValues, serializeFrontmatter } from './frontmatter';
import { quoteForYaml } from './yaml-text';

/** The text of a new note with properties, each quoted where other programs could not read it otherwise. */
export const newNote = (properties: FrontmatterValues, body: string): string =>
  serializeFrontmatter(quoted(properties), body);

/** Changes properties of a note, quoted in the same way, and keeps all others as they are written. */
export const editProperties = (raw: string, changes: FrontmatterValues): string =>
  editFrontmatter(raw, quoted(changes));

const quoted = (properties: FrontmatterValues): FrontmatterValues =>
  Object.fromEntries(Object.entries(properties).map(([key, value]) => [key, quoteForYaml(value)]));
