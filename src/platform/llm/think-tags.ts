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

  /** Whether no closing tag has come. */
  get isInside(): boolean {
    return this.#place === 'inside';
  }

  /** Whether the expectation was wrong: neither an opening nor a closing tag has come. */
  get hasNoTag(): boolean {
    return this.isOpen && this.isInside;
  }

  split(piece: string): { thinking: string; text: string } {
    if (this.#place === 'after') return { thinking: '', text: piece };
    this.#held += piece;
    let thinking = '';
    for (;;) {
      if (this.#place === 'inside') {
        const end = this.#held.indexOf(CLOSE);
        const length = end < 0 ? this.#held.length - partialTagLength(this.#held) : end;
        thinking += this.#held.slice(0, length);
        this.#held = this.#held.slice(end < 0 ? length : end + CLOSE.length);
        if (end < 0) return { thinking, text: '' };
        this.#place = 'gap';
      }
      const begun = this.#held.trimStart();
      if (this.#place === 'gap') this.#held = begun; // the blank lines after the reasoning belong to neither
      if (begun.length < OPEN.length && OPEN.startsWith(begun)) return { thinking, text: '' };
      if (begun.startsWith(OPEN)) {
        if (this.#place === 'gap') thinking += '\n\n'; // some models think several times before they answer
        this.#held = begun.slice(OPEN.length);
        this.isOpen = false;
      } else if (this.#place === 'gap' || !this.isOpen) break;
      this.#place = 'inside';
    }
    this.#place = 'after';
    return { thinking, text: this.end().text };
  }

  /** What was held back when the stream ended. */
  end(): { thinking: string; text: string } {
    const held = this.#held;
    this.#held = '';
    return this.isInside ? { thinking: held, text: '' } : { thinking: '', text: held };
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
