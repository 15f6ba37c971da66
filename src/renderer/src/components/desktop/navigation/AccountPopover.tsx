/*
 * Places a small dialog beside the button that opened it and shows either a sign-in form or the
 * signed-in account, depending on `cloudSignedIn`. It is rendered into `document.body`, apart from
 * the layout of the rail. Focus is trapped inside, and Escape or a click outside ends in
 * `onClose`. The caller does the actual signing in and out; the two inner components only track
 * the waiting and decide when to close.
 */
import { DismissableLayer, FocusScope } from 'radix-ui/internal';
import { type FormEvent, useState } from 'react';
import { createPortal } from 'react-dom';

import { CLOUD_BASE_URL } from '../../../../../shared/cloud';
import type { CloudCredentials } from '../../../hooks/useCloudAuth';
import { useText } from '../../../lib/language';
import { openPage } from '../../../lib/open-outside';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { toStylePixels } from '../../../lib/style-pixels';
import { CLOUD_ACCOUNT_TEXT } from '../../settings/texts/cloud-account';
import { Button } from '../../ui/Button';
import { Input } from '../../ui/Input';

export interface AccountProps {
  cloudSignedIn: boolean;
  cloudAccountEmail: string;
  /**
   * The form reads the outcome from the boolean: true closes the pop-over, false shows the error
   * message.
   */
  onCloudSignIn: (credentials: CloudCredentials) => Promise<boolean>;
  onCloudSignOut: () => Promise<void>;
}

interface AccountPopoverProps extends AccountProps {
  open: boolean;
  /** The position of the button beside which it opens. */
  anchorRect?: DOMRect;
  onClose: () => void;
}

const WIDTH = 280;
const HEIGHT = 340; // room for it in pixels, below its upper edge
const GAP = 8;

export function AccountPopover({ open, anchorRect, onClose, ...account }: AccountPopoverProps) {
  const text = useText(CLOUD_ACCOUNT_TEXT);
  // Stands after the hook, which must run in every render. Returning null also unmounts the form,
  // so typed credentials are not kept from one opening to the next.
  if (!open) return null;
  // To the right of the button, unless the window ends too soon. In style pixels: a right edge at
  // 52 in a window 1000 wide gives min(60, 712) = 60; in one 320 wide it gives min(60, 32) = 32.
  const left = Math.min(toStylePixels(anchorRect?.right ?? 0) + GAP, toStylePixels(innerWidth) - WIDTH - GAP);
  // Level with the button, but moved up when there is too little room below: a button at 700 in a
  // window 800 high gives min(700, 460) = 460.
  const top = Math.min(toStylePixels(anchorRect?.top ?? 0), toStylePixels(innerHeight) - HEIGHT);
  // The style applies a lower limit of `GAP` to both values last, so that the upper left corner
  // stays visible in a tiny window: a height of 300 would give a top of -40, which becomes 8.
  return createPortal(
    <DismissableLayer.Root onDismiss={onClose}>
      <FocusScope.Root asChild trapped loop>
        <div
          role="dialog"
          aria-label={account.cloudSignedIn ? text.cloudConnected : text.cloudTitle}
          className="ui-popup fixed animate-pop-in p-4"
          style={{ left: Math.max(GAP, left), top: Math.max(GAP, top), width: WIDTH }}
        >
          {account.cloudSignedIn ? (
            <SignedIn {...account} onClose={onClose} />
          ) : (
            <SignInForm {...account} onClose={onClose} />
          )}
        </div>
      </FocusScope.Root>
    </DismissableLayer.Root>,
    document.body,
  );
}

function SignInForm({ onCloudSignIn, onClose }: AccountProps & { onClose: () => void }) {
  const text = useText(CLOUD_ACCOUNT_TEXT);
  const [credentials, setCredentials] = useState<CloudCredentials>({ email: '', password: '' });
  const [isWaiting, setIsWaiting] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  // Spaces alone do not count as an address, but they do as a password, where they may be meant.
  // Both values are handed over as typed.
  const isComplete = credentials.email.trim() !== '' && credentials.password !== '';

  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page in place of the app.
    event.preventDefault();
    // Guards the function itself, so that a second submit during a running one sends nothing.
    if (!isComplete || isWaiting) return;
    // The old error goes before the new attempt, so it is not shown while the answer is still
    // open.
    setHasFailed(false);
    setIsWaiting(true);
    const signedIn = await onCloudSignIn(credentials);
    setIsWaiting(false);
    setHasFailed(!signedIn);
    if (signedIn) onClose();
  };

  // `noValidate` turns off the browser's own messages about the fields, leaving `isComplete` and
  // the answer to the sign-in to decide. The links below appear only when a base address of the
  // service is set.
  return (
    <form noValidate onSubmit={(event) => void submit(event)} className="flex flex-col gap-2.5">
      <h2 className="text-sm font-semibold">{text.cloudTitle}</h2>
      <Input
        autoFocus
        type="email"
        autoComplete="email"
        aria-label={text.cloudEmailLabel}
        placeholder={text.cloudEmailLabel}
        value={credentials.email}
        onChange={(event) => setCredentials({ ...credentials, email: event.target.value })}
      />
      <Input
        type="password"
        autoComplete="current-password"
        aria-label={text.cloudPasswordLabel}
        placeholder={text.cloudPasswordLabel}
        value={credentials.password}
        onChange={(event) => setCredentials({ ...credentials, password: event.target.value })}
      />
      {hasFailed && (
        <p role="alert" className="text-xs text-destructive">
          {text.cloudSignInError}
        </p>
      )}
      <Button type="submit" busy={isWaiting} disabled={!isComplete}>
        {isWaiting ? text.cloudSignInLoading : text.signIn}
      </Button>
      {CLOUD_BASE_URL && (
        <div className="flex justify-between text-xs">
          <PageLink path="/auth/forgot-password">{text.forgotPassword}</PageLink>
          <PageLink path="/auth/register">{text.register}</PageLink>
        </div>
      )}
    </form>
  );
}

/** Opens a page of the cloud service in the system's browser. */
function PageLink({ path, children }: { path: string; children: string }) {
  // One slash at the end of the base address is removed, because each `path` begins with its own.
  // The type "button" matters inside the form: the default type would submit it.
  return (
    <button
      type="button"
      className="rounded-xs text-primary hover:underline"
      onClick={() => void openPage(CLOUD_BASE_URL.replace(/\/$/, '') + path)}
    >
      {children}
    </button>
  );
}

function SignedIn({ cloudAccountEmail, onCloudSignOut, onClose }: AccountProps & { onClose: () => void }) {
  const text = useText(CLOUD_ACCOUNT_TEXT);
  const [isWaiting, setIsWaiting] = useState(false);
  const signOut = async () => {
    setIsWaiting(true);
    // A failed sign-out is handed to `reportUnsaved` and goes no further, so the lines after it
    // run and the pop-over closes in either case.
    await onCloudSignOut().catch(reportUnsaved);
    setIsWaiting(false);
    onClose();
  };
  return (
    <div className="flex flex-col gap-3">
      <div>
        <h2 className="flex items-center gap-2 text-sm font-semibold">
          <span className="size-2 rounded-full bg-success" />
          {text.cloudConnected}
        </h2>
        <p className="mt-1 text-sm break-all text-muted-foreground select-text">
          {cloudAccountEmail || text.notSignedIn}
        </p>
      </div>
      <Button variant="outline" disabled={isWaiting} onClick={() => void signOut()}>
        {text.signOut}
      </Button>
    </div>
  );
}
