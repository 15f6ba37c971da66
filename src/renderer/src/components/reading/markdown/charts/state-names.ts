/*
 * Rewrites the lines of a state diagram so that labels of several words are declared under
 * one-word names. One pass over the lines carries the names given so far and whether a note is
 * open, while a callback names the states found in each line.
 */
import { keepText, LONGEST_LINE, quote } from './diagram-text';

const ONE_WORD = /^(?:[\p{L}\p{N}_.]+|\[.*\])$/u;
const DECLARED = /\bstate\s+"([^"\n]+)"\s+as\s+(\S+)/g;
const NO_STATE =
  /^\s*(?:stateDiagram|%%|state\s+"|classDef\s|class\s|style\s|click\s|direction\s|acc\w+|title\s|hide\s|scale\s|--)/;
const TRANSITION = /^([^:]*?)((?::::\S+\s*)?-->)([^:]+)(.*)$/s;
const GROUP_OR_NOTE = /^(\s*(?:state|note\s+(?:left|right)\s+of)\s)([^:"{<]+)((?:[:{<].*)?)$/s;
const DESCRIBED = /^()([^:]+)(:(?!:).*)$/s;
const NOTE_STARTS = /^\s*note\s[^:]*$/;
const NOTE_ENDS = /^\s*end note\s*$/;

/**
 * The name of a state is one word: of "In review --> Done" Mermaid makes three states. Longer names become the labels of
 * states with a name of our own.
 */
export function keepStates(lines: string[]): string[] {
  // Collected from the whole text first, so a label declared further down keeps its name.
  const names = new Map([...lines.join('\n').matchAll(DECLARED)].map(([, label, name]) => [label!, name!]));
  let isNote = false;
  return lines.flatMap((line) => {
    // Taken before the update: the line that opens a note still has its state renamed, while the
    // text and the closing line pass unchanged.
    const isText = isNote;
    isNote = isNote ? !NOTE_ENDS.test(line) : NOTE_STARTS.test(line);
    if (isText || NO_STATE.test(line) || line.length > LONGEST_LINE) return [line];
    const declarations: string[] = [];
    const nameOf = (label: string): string => {
      if (ONE_WORD.test(label)) return label;
      // With no names yet, "In review --> Done" becomes a declaration of state_1, then "state_1
      // --> Done". The map grows with each new label, so the number moves on.
      const name = names.get(label) ?? `state_${names.size + 1}`;
      if (!names.has(label)) declarations.push(`state ${quote(label)} as ${name}`);
      names.set(label, name);
      return name;
    };
    const named = nameStates(line, nameOf);
    return [...declarations, named];
  });
}

function nameStates(line: string, nameOf: (label: string) => string): string {
  const rename = (text: string) => text.replace(text.trim(), (label) => label && nameOf(label));
  const [, from = '', arrow, to = '', text] = TRANSITION.exec(line) ?? [];
  if (from.trim() && to.trim()) return `${rename(from)}${arrow}${rename(to)}${keepText(text!)}`;
  // The empty first group of DESCRIBED keeps label and rest in the same positions for both
  // patterns.
  const [, start, label = '', rest] = GROUP_OR_NOTE.exec(line) ?? DESCRIBED.exec(line) ?? [];
  return label.trim() ? `${start}${rename(label)}${keepText(rest!)}` : line;
}
