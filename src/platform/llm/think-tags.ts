const OPEN = '<think>';
const CLOSE = '</think>';

/**
 * Separates the reasoning from an answer that begins with "<think> … </think>", as some vendors and local servers send
 * it. The pieces of a stream may cut a tag anywhere, so what could be a part of one is held back.
 */
export class ThinkTags {
  #place: 'start' | 'inside' | 'gap' | 'after' = 'start';
  #held = '';

  /** `isOpen`: whether the answer is expected to begin inside of the tags. */
  constructor(public isOpen = false) {}

  /** Whether the expectation was wrong: neither an opening nor a closing tag has come. */
  get hasNoTag(): boolean {
    return this.isOpen && this.#place === 'inside';
  }

  split(piece: string): { thinking: string; text: string } {
    if (this.#place === 'after') return { thinking: '', text: piece };
    this.#held += piece;
    if (this.#place === 'start') {
      const begun = this.#held.trimStart();
      if (OPEN.startsWith(begun.slice(0, OPEN.length)) && begun.length < OPEN.length)
        return { thinking: '', text: '' };
      const hasTag = begun.startsWith(OPEN);
      this.#place = hasTag || this.isOpen ? 'inside' : 'after';
      if (hasTag) this.#held = begun.slice(OPEN.length);
      if (hasTag) this.isOpen = false;
    }
    let thinking = '';
    if (this.#place === 'inside') {
      const end = this.#held.indexOf(CLOSE);
      const length = end < 0 ? this.#held.length - partialTagLength(this.#held) : end;
      thinking = this.#held.slice(0, length);
      this.#held = this.#held.slice(end < 0 ? length : end + CLOSE.length);
      if (end < 0) return { thinking, text: '' };
      this.#place = 'gap';
    }
    // The blank lines between the reasoning and the answer belong to neither.
    const text = this.#place === 'gap' ? this.#held.trimStart() : this.#held;
    if (text) this.#place = 'after';
    this.#held = '';
    return { thinking, text };
  }

  /** What was held back when the stream ended. */
  end(): { thinking: string; text: string } {
    const held = this.#held;
    this.#held = '';
    return this.#place === 'inside' ? { thinking: held, text: '' } : { thinking: '', text: held };
  }
}

/** Puts the reasoning back where the model wrote it, because the vendors want their answers back as they came. */
export const withThinkTags = (thinking: string, text: string): string =>
  thinking ? `${OPEN}${thinking}${CLOSE}\n\n${text}` : text;

function partialTagLength(text: string): number {
  for (let length = CLOSE.length - 1; length > 0; length--) {
    if (text.endsWith(CLOSE.slice(0, length))) return length;
  }
  return 0;
}
