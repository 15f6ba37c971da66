import { Activity } from 'lucide-react';

import type { Language, LangfuseConfig } from '../../../../../shared/types/settings';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { Toggle } from '../../ui/Toggle';
import { LoadFailure } from '../LoadFailure';
import { SavedNotice } from '../SavedNotice';
import { SettingRow } from '../SettingRow';
import { SETTINGS_TEXT } from '../settings-text';
import { useLoaded } from '../useLoaded';
import { useNotice } from '../useNotice';

const SAVED_MS = 2000;

/** Whether model calls are traced, and to which server. */
export function LangfuseSettings({ language }: { language: Language }) {
  const text = SETTINGS_TEXT[language];
  const { value: config, setValue: setConfig, hasFailed, reload } = useLoaded(window.api.getLangfuseConfig);
  const [isSaved, showSaved] = useNotice(SAVED_MS);
  const save = async (changes: Partial<LangfuseConfig>) => {
    await window.api.setLangfuseConfig(changes).then(() => showSaved(true), reportUnsaved);
  };

  const toggle = ({ enabled }: LangfuseConfig) => {
    setConfig((shown) => shown && { ...shown, enabled: !enabled });
    void save({ enabled: !enabled });
  };
  const saveAccount = ({ host, publicKey, secretKey, userId = '' }: LangfuseConfig) => {
    const account = {
      host: host.trim(),
      publicKey: publicKey.trim(),
      secretKey: secretKey.trim(),
      userId: userId.trim(),
    };
    void save(account);
  };
  const field = (key: 'host' | 'publicKey' | 'secretKey' | 'userId', label: string, placeholder?: string) => (
    <FormRow label={label}>
      <Input
        type={key === 'secretKey' ? 'password' : 'text'}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        value={config?.[key] ?? ''}
        onChange={({ target }) => setConfig((shown) => shown && { ...shown, [key]: target.value })}
      />
    </FormRow>
  );

  return (
    <Section title={text.langfuseTitle} icon={<Activity />} description={text.langfuseDesc}>
      {hasFailed && <LoadFailure language={language} onRetry={() => void reload()} />}
      {config && (
        <SettingRow label={text.langfuseLabel} hint={text.langfuseHint}>
          <Toggle on={config.enabled} onClick={() => toggle(config)} />
        </SettingRow>
      )}
      {config?.enabled && (
        <form
          className="flex animate-rise-in flex-col gap-3"
          onSubmit={(event) => {
            event.preventDefault();
            saveAccount(config);
          }}
        >
          <div className="grid gap-3 sm:grid-cols-2">
            {field('host', text.langfuseHost, 'https://cloud.langfuse.com')}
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
