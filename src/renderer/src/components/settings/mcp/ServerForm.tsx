/*
 * Draws the form for adding or editing an MCP server. The texts belong to the parent: each key
 * goes out through `onType` and comes back in `fields`, while the form itself only remembers
 * whether a save is running. Checking is left to the browser, which gets the mistakes found by
 * `findMistakes` as custom validity messages and holds back the submit event until the fields are
 * valid.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';

import type { McpTransport } from '../../../../../shared/types/mcp';
import { useText } from '../../../lib/language';
import { showInFull } from '../../../lib/show-in-full';
import { Button } from '../../ui/Button';
import { Checkbox } from '../../ui/Checkbox';
import { Input, Textarea } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { findMistakes, type ServerFields } from './server-fields';
import { SERVER_FORM_TEXT } from './server-form-texts';

interface ServerFormProps {
  /**
   * Arguments, variables and headers are plain text here, exactly as typed, and so may be
   * unreadable for a while.
   */
  fields: ServerFields;
  /** Undefined for a new server. */
  stored: ServerFields | undefined;
  /**
   * Gets only what changed, such as `{ transport: 'http' }`, and the owner merges it into
   * `fields`. Switching the transport therefore sends no change to the text of the hidden fields.
   */
  onType: (changed: Partial<ServerFields>) => void;
  onSave: () => Promise<void>;
  onCancel: () => void;
}

export function ServerForm({ fields, stored, onType, onSave, onCancel }: ServerFormProps) {
  const text = useText(SERVER_FORM_TEXT);
  // Built inside the component because the first label depends on the language.
  const transports: { value: McpTransport; label: string }[] = [
    { value: 'stdio', label: text.stdio },
    { value: 'sse', label: 'SSE' },
    { value: 'http', label: 'HTTP' },
  ];
  // Worked out on every render from the current text. Each render also makes new ref callbacks
  // with `refuse`, so React calls them again and the message follows the typing. React passes null
  // to the old callback, which is why `refuse` allows for a missing field.
  const mistakes = findMistakes(fields, stored);
  /** Lets the browser refuse the form, and point at the field. */
  const refuse = (mistake?: string) => (field: HTMLInputElement | HTMLTextAreaElement | null) =>
    field?.setCustomValidity(mistake === undefined ? '' : text.unreadable(mistake));
  const form = useRef<HTMLFormElement>(null);
  const [isSaving, setIsSaving] = useState(false);

  // Runs once, when the form appears. Running it after each change would pull the cursor out of
  // the field in use.
  useEffect(() => {
    // The name of a stored server is disabled, so when editing, the focus goes to an input after
    // it.
    const first = form.current?.querySelector<HTMLInputElement>('input:enabled');
    // Focusing would scroll just far enough for this one input; the scrolling is left to
    // `showInFull`, which gets the whole form.
    first?.focus({ preventScroll: true });
    showInFull(form.current);
  }, []);

  // Reached only after the browser has accepted all fields, including those with a message from
  // `refuse`.
  const submit = async (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    setIsSaving(true);
    await onSave();
    setIsSaving(false);
  };

  return (
    <form
      ref={form}
      onSubmit={(event) => void submit(event)}
      spellCheck={false}
      autoComplete="off"
      className="flex scroll-mt-14 scroll-mb-4 flex-col gap-4"
    >
      <FormRow label={text.name} description={text.nameHint}>
        <Input
          required
          pattern="[a-zA-Z0-9_\-]+"
          disabled={stored !== undefined}
          value={fields.name}
          placeholder={text.namePlaceholder}
          // In place of the browser's "Please match the requested format", until the next key.
          onInvalid={({ currentTarget }) => currentTarget.setCustomValidity(text.nameRule)}
          onChange={({ target }) => {
            // A custom message makes the field invalid whatever its text is. If it were not
            // cleared here, a corrected name would still be refused.
            target.setCustomValidity('');
            onType({ name: target.value });
          }}
        />
      </FormRow>
      <FormRow label={text.transport}>
        <SegmentedControl
          value={fields.transport}
          options={transports}
          onChange={(transport) => onType({ transport })}
        />
      </FormRow>
      {fields.transport === 'stdio' ? (
        <>
          <FormRow label={text.command} description={text.commandHint}>
            <Input
              required
              pattern=".*\S.*"
              className="font-mono"
              stored={stored?.command}
              value={fields.command}
              placeholder={text.commandPlaceholder}
              onChange={({ target }) => onType({ command: target.value })}
            />
          </FormRow>
          <FormRow label={text.args} description={text.argsHint}>
            <Input
              className="font-mono"
              ref={refuse(mistakes.args)}
              stored={stored?.args}
              value={fields.args}
              placeholder={text.argsPlaceholder}
              onChange={({ target }) => onType({ args: target.value })}
            />
          </FormRow>
          <FormRow label={text.env} description={text.envHint}>
            <Textarea
              rows={3}
              className="resize-y font-mono"
              ref={refuse(mistakes.env)}
              stored={stored?.env}
              value={fields.env}
              placeholder={'API_KEY=your-key\nLOG_LEVEL=info'}
              onChange={({ target }) => onType({ env: target.value })}
            />
          </FormRow>
        </>
      ) : (
        <>
          <FormRow label="URL" description={text.urlHint}>
            <Input
              required
              type="url"
              className="font-mono"
              stored={stored?.url}
              value={fields.url}
              placeholder="https://example.com/mcp"
              onChange={({ target }) => onType({ url: target.value })}
            />
          </FormRow>
          <FormRow label={text.headers} description={text.headersHint}>
            <Textarea
              rows={2}
              className="resize-y font-mono"
              ref={refuse(mistakes.headers)}
              stored={stored?.headers}
              value={fields.headers}
              placeholder="Authorization: Bearer your-token"
              onChange={({ target }) => onType({ headers: target.value })}
            />
          </FormRow>
        </>
      )}
      <Checkbox checked={fields.enabled} onCheckedChange={(enabled) => onType({ enabled })}>
        {text.enabled}
      </Checkbox>
      <div className="flex justify-end gap-2">
        <Button variant="outline" onClick={onCancel}>
          {text.cancel}
        </Button>
        <Button type="submit" busy={isSaving} disabled={fields.name.trim() === ''}>
          {stored ? text.save : text.add}
        </Button>
      </div>
    </form>
  );
}
