import { type KeyboardEvent, memo, useId } from 'react';

import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';

const Line = memo(({ text }: { text: string }) => <div>{text || '\u200B'}</div>);

interface PromptFieldProps {
  label: string;
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
  /** Control+Enter: Tab indents, so the keyboard has no way to the button. */
  onSave: () => void;
  disabled: boolean;
}

/**
 * A text field with line numbers. Behind the field lies an invisible copy of its text, one block for each line. It
 * wraps as the field does, so each number stays beside its line, and it gives the field its height.
 */
export function PromptField({ label, placeholder, value, onChange, onSave, disabled }: PromptFieldProps) {
  const id = useId();
  const takeKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isComposing(event)) return;
    if (event.key === 'Tab') {
      event.preventDefault();
      document.execCommand('insertText', false, '  '); // deprecated, but the only way that keeps the undo history
    } else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault();
      onSave();
    }
  };
  const lines = value.split('\n');
  return (
    <div className={classNames('prompt-field', disabled && 'opacity-70')}>
      <div className="prompt-lines" style={{ paddingLeft: `${String(lines.length).length + 2}ch` }}>
        <div aria-hidden>
          {lines.map((line, place) => (
            <Line key={place} text={line} />
          ))}
        </div>
        <textarea
          id={id}
          aria-label={label}
          spellCheck={false}
          disabled={disabled}
          value={value}
          placeholder={placeholder}
          onChange={(event) => onChange(event.target.value)}
          onKeyDown={takeKey}
        />
      </div>
    </div>
  );
}
