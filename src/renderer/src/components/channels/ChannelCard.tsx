/*
 * Draws the card of one chat platform, from its state and start-up switch down to the credentials,
 * the access list, the last test result and the buttons. What is stored comes in as config and
 * status, while the edits and the actions come from useChannelActions, which reports changes to
 * the parent through onConfigs and onStatus. The inputs get the stored value beside the typed one.
 * The smaller components below hold no edits; they turn the values they are given into labelled
 * fields, badges and notices.
 */
import { ArrowDown, ArrowUp, Check, CircleAlert, X } from 'lucide-react';
import { type ReactNode, useId } from 'react';

import { describeFailure } from '../../../../shared/describe-failure';
import { CHANNEL_PLATFORM_LABELS } from '../../../../shared/im-platform-labels';
import type {
  ChannelConfig,
  ChannelConfigMap,
  ChannelStatus,
  ChannelTestResult,
} from '../../../../shared/types/im-channels';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { Input } from '../ui/Input';
import { Toggle } from '../ui/Toggle';
import { editsOf, getStatusStyle, hasCredentials, parseAllowedIds } from './channel-config';
import { CHANNEL_TEXT, type ChannelText } from './channel-texts';
import { ChannelButtons } from './ChannelButtons';
import { describeProblem } from './describe-problem';
import type { Platform } from './platforms';
import { SecretInput } from './SecretInput';
import { useChannelActions } from './useChannelActions';

interface ChannelCardProps {
  /**
   * The fixed description of the platform, which decides what fields are drawn and whether there
   * is an access list.
   */
  platform: Platform;
  /**
   * Undefined when nothing is stored for the platform; the switch then shows off and the stored
   * values are empty.
   */
  config: ChannelConfig | undefined;
  /**
   * Without a status the pill says 'disconnected' and both counters show 0.
   */
  status: ChannelStatus | undefined;
  /**
   * Gets the records of all platforms as answered after a save or a delete, not just the one of
   * this card.
   */
  onConfigs: (configs: ChannelConfigMap) => void;
  onStatus: (status: ChannelStatus) => void;
}

/** One platform's bot: its state, its credentials, and who may use it. */
export function ChannelCard({ platform, config, status, onConfigs, onStatus }: ChannelCardProps) {
  const language = useLanguage();
  const text = CHANNEL_TEXT[language];
  // The buttons below get this same object, so the fields and the buttons share one set of edits
  // and one busy state.
  const channel = useChannelActions({ platform, config, onConfigs, onStatus });
  const { edits, testResult } = channel;
  // Built by the same function that shapes the edits, so a stored value and a typed one can be
  // looked up by the same key.
  const stored = editsOf(config);
  // This allowedIds describes the ids of the platform, while edits.allowedIds is the typed text. A
  // platform without the description gets no access list. A typed text such as ', ' contains no
  // id, so once a credential is filled in, the warning that nobody is allowed appears.
  const { fields, allowedIds, inboundSupported, icon: Icon } = platform;
  // Several cards can be on one page, so the id that names the section after its heading has to be
  // unique.
  const titleId = useId();
  // Looks at the edits and not at the stored record: the hint that nothing is configured goes away
  // with the first credential typed, before it is saved.
  const isConfigured = hasCredentials(edits);

  return (
    <section aria-labelledby={titleId} className="ui-card">
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2 border-b px-4 py-3">
        <span className="grid size-8 shrink-0 place-items-center rounded-md bg-primary/10 text-primary">
          <Icon className="size-4" aria-hidden />
        </span>
        <h3 id={titleId} className="text-sm font-semibold">
          {CHANNEL_PLATFORM_LABELS[platform.platform]?.[language]}
        </h3>
        {inboundSupported && <Badge tone="primary">{text.recommended}</Badge>}
        <StatusPill state={status?.state ?? 'disconnected'} inboundSupported={inboundSupported} text={text} />
        <span className="ml-auto flex items-center gap-3 text-xs text-muted-foreground tabular-nums">
          <Counter label={text.inbound} icon={<ArrowDown />} count={status?.inboundCount} />
          <Counter label={text.outbound} icon={<ArrowUp />} count={status?.outboundCount} />
        </span>
        <label className="flex items-center gap-2 text-xs">
          {text.startsWithProgram}
          <Toggle on={config?.enabled ?? false} onClick={() => void channel.toggleEnabled()} />
        </label>
      </header>

      <div className="flex flex-col gap-4 p-4">
        {!inboundSupported && <p className="text-xs text-warning">{text.inboundPendingHint}</p>}
        {status?.state === 'error' && status.error && (
          <Notice tone="destructive" icon={<CircleAlert />}>
            {describeProblem(status.error, language)}
          </Notice>
        )}
        <div className="flex items-baseline gap-2">
          <h4 className="text-sm font-medium">{text.credentials}</h4>
          {!isConfigured && <span className="text-xs text-muted-foreground">{text.notConfigured}</span>}
        </div>
        <div className={classNames('grid gap-4', fields.length > 1 && 'sm:grid-cols-2')}>
          {fields.map(({ key, label, isRequired, placeholder }) => (
            <Field key={key} label={label[language]} isRequired={isRequired} text={text}>
              {(id) => (
                <SecretInput
                  id={id}
                  required={isRequired}
                  stored={stored.credentials[key] ?? ''}
                  value={edits.credentials[key] ?? ''}
                  placeholder={placeholder}
                  showLabel={text.showPassword}
                  hideLabel={text.hidePassword}
                  onChange={({ target }) => channel.editCredential(key, target.value)}
                />
              )}
            </Field>
          ))}
        </div>
        {allowedIds && (
          <Field
            label={text.allowedIds}
            isRequired={false}
            text={text}
            help={text.allowedIdsHelp(allowedIds.name[language])}
            warning={isConfigured && parseAllowedIds(edits.allowedIds).length === 0 && text.nobodyAllowed}
          >
            {(id) => (
              <Input
                id={id}
                aria-describedby={`${id}help`}
                autoComplete="off"
                spellCheck={false}
                className="font-mono"
                stored={stored.allowedIds}
                value={edits.allowedIds}
                placeholder={allowedIds.placeholder}
                onChange={({ target }) => channel.editAllowedIds(target.value)}
              />
            )}
          </Field>
        )}
        {testResult && <TestResult result={testResult} />}
        <ChannelButtons channel={channel} state={status?.state} text={text} />
      </div>
    </section>
  );
}

/**
 * The role makes the badge a live region, so that assistive technology can announce a change of
 * state.
 */
function StatusPill({
  state,
  inboundSupported,
  text,
}: {
  state: ChannelStatus['state'];
  inboundSupported: boolean;
  text: ChannelText;
}) {
  // The platform matters as well as the state: 'connected' on a platform that receives no messages
  // is shown as a warning that only the credentials were checked.
  const { label, tone, isPulsing } = getStatusStyle(state, inboundSupported);
  return (
    <Badge tone={tone} role="status" className="rounded-full">
      <span
        // A finite animation, because a bot can stay in one state for weeks.
        className={classNames(
          'size-1.5 rounded-full bg-current',
          isPulsing && 'animate-pulse [animation-iteration-count:15]',
        )}
      />
      {text[label]}
    </Badge>
  );
}

/**
 * Only the arrow and the number are visible, so the label is also given as text for screen
 * readers.
 */
function Counter({ label, icon, count = 0 }: { label: string; icon: ReactNode; count?: number }) {
  return (
    <span data-tip={label} className="relative flex items-center gap-1 [&>svg]:size-3">
      {icon}
      <span className="sr-only">{label}</span>
      {count}
    </span>
  );
}

interface FieldProps {
  label: string;
  isRequired: boolean;
  text: ChannelText;
  /**
   * Shown below the control. The warning is drawn inside the same block, so a warning without a
   * help text does not appear.
   */
  help?: string;
  /**
   * May be false, so that a caller can write a condition and the text joined by && in one
   * expression.
   */
  warning?: string | false;
  /**
   * A function, because the id is made inside Field and the control must carry it for the label to
   * point at it.
   */
  children: (id: string) => ReactNode;
}

function Field({ label, isRequired, text, help, warning, children }: FieldProps) {
  // The help block appends 'help' to this id. The input of the access list builds the same string
  // for aria-describedby, so the two must change together.
  const id = useId();
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className="text-xs font-medium text-muted-foreground">
        {label}
        {isRequired ? (
          <span className="ml-1 text-destructive" aria-hidden>
            *
          </span>
        ) : (
          <span className="font-normal">{text.optional}</span>
        )}
      </label>
      {children(id)}
      {help && (
        <div id={`${id}help`} className="text-xs text-muted-foreground">
          <p>{help}</p>
          {warning && <p className="text-warning">{warning}</p>}
        </div>
      )}
    </div>
  );
}

/**
 * A successful message goes through describeFailure too, but without advice. A failed one goes
 * through describeProblem, which may add a second line that says what to do.
 */
function TestResult({ result: { success, message } }: { result: ChannelTestResult }) {
  const language = useLanguage();
  return (
    <Notice tone={success ? 'success' : 'destructive'} icon={success ? <Check /> : <X />}>
      {success ? describeFailure(message, language) : describeProblem(message, language)}
    </Notice>
  );
}

/**
 * Line breaks in the text are kept, because describeProblem puts its advice on a line of its own.
 */
function Notice({
  tone,
  icon,
  children,
}: {
  tone: 'success' | 'destructive';
  icon: ReactNode;
  children: ReactNode;
}) {
  return (
    <div
      role="status"
      className={classNames(
        'flex items-start gap-2 rounded-md border px-3 py-2 text-xs [&>svg]:mt-px [&>svg]:size-3.5 [&>svg]:shrink-0',
        tone === 'success'
          ? 'border-success/30 bg-success/5 text-success'
          : 'border-destructive/30 bg-destructive/5 text-destructive',
      )}
    >
      {icon}
      <span className="min-w-0 break-words whitespace-pre-line">{children}</span>
    </div>
  );
}
