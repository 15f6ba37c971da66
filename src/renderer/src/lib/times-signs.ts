const ASTERISK = '*'.charCodeAt(0);

type Code = number | null;
type State = (code: Code) => State | undefined;
interface Effects {
  enter: (type: string) => void;
  consume: (code: Code) => void;
  exit: (type: string) => void;
}

const fits = (sign: RegExp) => (code: Code) => sign.test(String.fromCharCode(code ?? 0));
const isDigit = fits(/\d/);

/** Reads an asterisk as plain text when it stands right between a letter or digit and a digit. */
const timesSign = {
  previous: fits(/[\da-z]/i),
  tokenize:
    (effects: Effects, ok: State, nok: State): State =>
    (code) => {
      effects.enter('data');
      effects.consume(code);
      effects.exit('data');
      return (next) => (isDigit(next) ? ok(next) : nok(next));
    },
};

/** Remark plugin: "60*40*30 cm" are three numbers. Markdown itself takes the signs away and slants what is between them. */
export function keepTimesSigns(this: { data: () => object }): void {
  const data = this.data() as { micromarkExtensions?: object[] };
  (data.micromarkExtensions ??= []).push({ text: { [ASTERISK]: timesSign } });
}
