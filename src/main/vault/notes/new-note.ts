import { type FrontmatterValues, serializeFrontmatter } from './frontmatter';
import { quoteForYaml } from './yaml-text';

/** The text of a new note with properties, each quoted where other programs could not read it otherwise. */
export function newNote(properties: FrontmatterValues, body: string): string {
  const quoted = Object.entries(properties).map(([key, value]) => [key, quoteForYaml(value)]);
  return serializeFrontmatter(Object.fromEntries(quoted), body);
}
