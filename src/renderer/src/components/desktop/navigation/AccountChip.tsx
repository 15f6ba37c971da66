/*
 * Draws the account button of the rail and holds whether the pop-over beside it is open. A click
 * measures the button and toggles that state; the measured rectangle tells `AccountPopover` where
 * to appear. The account's data and its functions for signing in and out are passed through
 * unchanged.
 */
import { UserRound } from 'lucide-react';
import { useState } from 'react';

import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { CLOUD_ACCOUNT_TEXT } from '../../settings/texts/cloud-account';
import { AccountPopover, type AccountProps } from './AccountPopover';
import { maskEmail } from './mask-email';
import { RailButton } from './RailButton';

interface AccountChipProps extends AccountProps {
  isExpanded: boolean;
  tabIndex: number;
}

/** The button of the cloud account in the navigation rail. */
export function AccountChip({ isExpanded, tabIndex, ...account }: AccountChipProps) {
  const [isOpen, setIsOpen] = useState(false);
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  const { cloudSignedIn, cloudAccountEmail } = account;
  const text = useText(CLOUD_ACCOUNT_TEXT);
  // The expanded rail gets the address through `maskEmail`; the collapsed one passes it on whole
  // as the button's label.
  const shownEmail = isExpanded ? maskEmail(cloudAccountEmail) : cloudAccountEmail;
  // The badge shows the first letter of the address in upper case, so "b" becomes "B". While
  // signed in with an empty address, `charAt(0)` yields an empty string and "U" stands in.
  return (
    <>
      <RailButton
        label={cloudSignedIn ? shownEmail : text.connectCloud}
        isExpanded={isExpanded}
        tabIndex={tabIndex}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        extra={cloudSignedIn && <span className="mr-3 size-1.5 rounded-full bg-success" />}
        // Otherwise the pop-over would close on pointerdown as an outside click, and the click would open it again.
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => {
          event.stopPropagation();
          // Measured at each click, because the button moves when the window or the rail changes
          // its size.
          setAnchorRect(event.currentTarget.getBoundingClientRect());
          setIsOpen(!isOpen);
        }}
      >
        <span
          className={classNames(
            'grid size-6 place-items-center rounded-full text-2xs font-semibold',
            cloudSignedIn ? 'bg-primary text-primary-foreground' : 'bg-secondary text-secondary-foreground',
          )}
        >
          {cloudSignedIn ? (
            cloudAccountEmail.charAt(0).toUpperCase() || 'U'
          ) : (
            <UserRound className="size-3.5" />
          )}
        </span>
      </RailButton>
      <AccountPopover open={isOpen} anchorRect={anchorRect} onClose={() => setIsOpen(false)} {...account} />
    </>
  );
}
