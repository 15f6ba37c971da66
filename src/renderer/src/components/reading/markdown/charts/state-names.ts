import { keepText, quote } from './diagram-text';

const ONE_WORD = /^(?:[\p{L}\p{N}_.]+|\[.*\])$/u;
const DECLARED = /\bstate\s+"([^"\n]+)"\s+as\s+(\S+)/g;
const NO_STATE =
  /^\s*(?:stateDiagram|%%|state\s+"|classDef\s|class\s|style\s|click\s|direction\s|acc\w+|title\s|hide\s|scale\s|--)/;
const TRANSITION = /^(\s*)([^\s:][^:]*?)((?::::\S+)?\s*-->\s*)([^:]+?)(\s*(?::.*)?)$/;
const GROUP_OR_NOTE = /^(\s*(?:state|note\s+(?:left|right)\s+of)\s+)([^:"{<]+?)(\s*(?:[:{<].*)?)$/;
const DESCRIBED = /^(\s*)([^\s:][^:]*?)(\s*:(?!:).*)$/;
const NOTE_STARTS = /^\s*note\s[^:]*$/;
const NOTE_ENDS = /^\s*end note\s*$/;
const LONGEST_LINE = 1000;

/**
 * The name of a state is one word: of "In review --> Done" Mermaid makes three states. Longer names become the labels of
 * states with a name of our own.
 */
export function keepStates(lines: string[]): string[] {
  const names = new Map([...lines.join('\n').matchAll(DECLARED)].map(([, label, name]) => [label!, name!]));
  let isNote = false;
  return lines.flatMap((line) => {
    const isText = isNote;
    isNote = isNote ? !NOTE_ENDS.test(line) : NOTE_STARTS.test(line);
    if (isText || NO_STATE.test(line) || line.length > LONGEST_LINE) return [line];
    const declarations: string[] = [];
    const nameOf = (label: string): string => {
      if (ONE_WORD.test(label)) return label;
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
  const transition = TRANSITION.exec(line);
  if (transition) {
    const [, indent, from, arrow, to, text] = transition;
    return `${indent}${nameOf(from!)}${arrow}${nameOf(to!)}${keepText(text!)}`;
  }
  const [, start, label, rest] = GROUP_OR_NOTE.exec(line) ?? DESCRIBED.exec(line) ?? [];
  return label ? `${start}${nameOf(label)}${keepText(rest!)}` : line;
}
