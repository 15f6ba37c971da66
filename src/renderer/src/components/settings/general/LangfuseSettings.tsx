import { Activity } from 'lucide-react';

import { DEFAULT_LANGFUSE_CONFIG } from '../../../../../shared/default-settings';
import type { LangfuseConfig } from '../../../../../shared/types/settings';
import { useDraft } from '../../../hooks/useDraft';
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

const SAVED_MS = 2000;

type Account = Pick<LangfuseConfig, 'host' | 'publicKey' | 'secretKey' | 'userId'>;

const NOTHING_TYPED = {};

/** Whether model calls are traced, and to which server. */
export function LangfuseSettings() {
  const text = useText(SETTINGS_TEXT);
  const { value: config, setValue: setConfig, hasFailed, reload } = useLoaded(window.api.getLangfuseConfig);
  const draft = useDraft<Partial<Account>>('tracing', NOTHING_TYPED, { secrets: ['secretKey'] });
  const [isSaved, showSaved] = useNotice(SAVED_MS);

  const toggle = async ({ enabled }: LangfuseConfig) => {
    setConfig((shown) => shown && { ...shown, enabled: !enabled });
    await window.api.setLangfuseConfig({ enabled: !enabled }).then(() => showSaved(true), reportUnsaved);
  };
  const saveAccount = async (account: Account) => {
    const { host, publicKey, secretKey, userId = '' } = account;
    const saved = {
      host: host.trim() || DEFAULT_LANGFUSE_CONFIG.host,
      publicKey: publicKey.trim(),
      secretKey: secretKey.trim(),
      userId: userId.trim(),
    };
    await window.api.setLangfuseConfig(saved);
    setConfig((shown) => shown && { ...shown, ...saved });
    showSaved(true);
  };
  const field = (key: keyof Account, label: string, placeholder?: string) => (
    <FormRow label={label}>
      <Input
        type={key === 'secretKey' ? 'password' : 'text'}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        value={draft.value[key] ?? config?.[key] ?? ''}
        onChange={({ target }) => draft.change((typed) => ({ ...typed, [key]: target.value }))}
      />
    </FormRow>
  );

  return (
    <Section title={text.langfuseTitle} icon={<Activity />} description={text.langfuseDesc}>
      {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      {config && (
        <SettingRow label={text.langfuseLabel} hint={text.langfuseHint}>
          <Toggle on={config.enabled} onClick={() => void toggle(config)} />
        </SettingRow>
      )}
      {config?.enabled && (
        <form
          className="flex animate-rise-in flex-col gap-3"
          onSubmit={(event) => {
            event.preventDefault();
            draft.save((typed) => saveAccount({ ...config, ...typed })).catch(reportUnsaved);
          }}
        >
          <div className="grid gap-3 sm:grid-cols-2">
            {field('host', text.langfuseHost, DEFAULT_LANGFUSE_CONFIG.host)}
            {field('userId', text.langfuseUserId, 'local-user')}
            {field('publicKey', text.langfusePublicKey, 'pk-lf-...')}
            {field('secretKey', text.langfuseSecretKey, 'sk-lf-...')}
          </div>
          <div className="flex flex-wrap items-center justify-end gap-3">
            {!(config.publicKey && config.secretKey) && (
              <p className="mr-auto text-xs text-warning">{text.langfuseIncomplete}</p>
            )}
            <Button type="submit">{text.save}</Button>
          </div>
        </form>
      )}
      {isSaved && <SavedNotice>{text.langfuseSaved}</SavedNotice>}
    </Section>
  );
}
