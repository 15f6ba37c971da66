/*
 * Shows the switch for Langfuse tracing and, while it is on, a form for the server and its keys.
 * Both write through the same store function, which sends only the changed fields to window.api
 * and then merges them into the loaded config. The switch moves before its write has finished and
 * goes back on failure, whereas the form's values reach the config only after a successful write.
 */
import { Activity } from 'lucide-react';

import { DEFAULT_LANGFUSE_CONFIG } from '../../../../../shared/default-settings';
import type { LangfuseConfig } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useLoaded } from '../../../hooks/useLoaded';
import { useNotice } from '../../../hooks/useNotice';
import { useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
import { FormRow, Section } from '../../ui/Section';
import { Toggle } from '../../ui/Toggle';
import { SavedNotice } from '../SavedNotice';
import { SettingRow } from '../SettingRow';
import { SETTINGS_TEXT } from '../settings-text';

/**
 * The part of the config that the form edits; enabled is left to the switch, so saving the form
 * cannot turn tracing on or off.
 */
type Account = Pick<LangfuseConfig, 'host' | 'publicKey' | 'secretKey' | 'userId'>;

/** Whether model calls are traced, and to which server. */
export function LangfuseSettings() {
  const text = useText(SETTINGS_TEXT);
  const { value: config, setValue: setConfig, hasFailed, reload } = useLoaded(window.api.getLangfuseConfig);
  const [isSaved, showSaved] = useNotice();

  // The write comes first: if it rejects, the shown config and the notice stay untouched and the
  // error goes to the caller, which has to report it. The check on shown leaves a config that is
  // not loaded as it is.
  const store = async (part: Partial<LangfuseConfig>) => {
    await window.api.setLangfuseConfig(part);
    setConfig((shown) => shown && { ...shown, ...part });
    showSaved();
  };
  // Takes enabled from the config that was rendered, so the catch still knows the old value. With
  // enabled true, false is shown at once, and true again if the write fails.
  const toggle = ({ enabled }: LangfuseConfig) => {
    // Changes this one field of the newest shown config, so going back does not undo account
    // fields stored in the meantime.
    const show = (isOn: boolean) => setConfig((shown) => shown && { ...shown, enabled: isOn });
    show(!enabled);
    store({ enabled: !enabled }).catch((error) => {
      show(enabled);
      reportUnsaved(error);
    });
  };

  return (
    <Section title={text.langfuseTitle} icon={<Activity />} description={text.langfuseDesc}>
      {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      {config && (
        <SettingRow label={text.langfuseLabel} hint={text.langfuseHint}>
          <Toggle on={config.enabled} onClick={() => toggle(config)} />
        </SettingRow>
      )}
      {config?.enabled && <AccountForm stored={config} onStore={store} />}
      {isSaved && <SavedNotice>{text.langfuseSaved}</SavedNotice>}
    </Section>
  );
}

interface AccountFormProps {
  stored: Account;
  onStore: (account: Account) => Promise<void>;
}

function AccountForm({ stored, onStore }: AccountFormProps) {
  const text = useText(SETTINGS_TEXT);
  // userId may be absent from the config; the empty string gives its input a string to hold from
  // the start.
  const { host, publicKey, secretKey, userId = '' } = stored;
  const account = { host, publicKey, secretKey, userId };
  const draft = useForm(account, 'secretKey');
  // Blanks around the values are cut off before storing. A host of blanks only becomes empty by
  // that and falls back to the default host; the other three may be stored empty.
  const save = (typed: typeof account) =>
    onStore({
      host: typed.host.trim() || DEFAULT_LANGFUSE_CONFIG.host,
      publicKey: typed.publicKey.trim(),
      secretKey: typed.secretKey.trim(),
      userId: typed.userId.trim(),
    });
  // One key picks the stored value, the draft value and the field to change, so typing in one
  // input passes on only that field.
  const field = (key: keyof Account, label: string, placeholder?: string) => (
    <FormRow label={label}>
      <Input
        type={key === 'secretKey' ? 'password' : 'text'}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        stored={account[key]}
        value={draft.value[key]}
        onChange={({ target }) => draft.change({ [key]: target.value })}
      />
    </FormRow>
  );

  // The warning about missing keys looks at the stored keys, not the typed ones, so it stays until
  // both have been saved.
  return (
    <form
      className="flex animate-rise-in flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        draft.save(save).catch(reportUnsaved);
      }}
    >
      <div className="grid gap-3 sm:grid-cols-2">
        {field('host', text.langfuseHost, DEFAULT_LANGFUSE_CONFIG.host)}
        {field('userId', text.langfuseUserId, 'local-user')}
        {field('publicKey', text.langfusePublicKey, 'pk-lf-...')}
        {field('secretKey', text.langfuseSecretKey, 'sk-lf-...')}
      </div>
      <div className="flex flex-wrap items-center justify-end gap-3">
        {!(publicKey && secretKey) && (
          <p className="mr-auto text-xs text-warning">{text.langfuseIncomplete}</p>
        )}
        <Button type="submit">{text.save}</Button>
      </div>
    </form>
  );
}
