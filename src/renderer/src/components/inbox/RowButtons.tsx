import { Check, LoaderCircle, RefreshCw } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react';

import { classNames } from '../../lib/class-names';
import { useText } from '../../lib/language';
import { type InboxRow, type InboxTriage, targetFolder } from '../../services/inbox-triage';
import { Button } from '../ui/Button';
import { INBOX_TEXT } from './inbox-texts';

/** Nobody reads a proposal faster than this: such a click was meant for what stood in the same place, "Wait" or another row. */
const READING_MS = 400;

export interface RowActions extends Pick<InboxTriage, 'change' | 'scan' | 'ignore'> {
  /** Also receives the table row, whose neighbour takes the focus. */
  onAccept: (path: string, tableRow: HTMLElement | null) => void;
}

interface RowButtonsProps {
  row: InboxRow;
  /** Its index in the table, which changes as notes above it leave. */
  place: number;
  actions: RowActions;
}

/** What can be done with a note of the inbox. The first button stays the same element, so that it keeps the focus. */
export function RowButtons({ row, place, actions }: RowButtonsProps) {
  const text = useText(INBOX_TEXT);
  const { file, suggestion, manualFolderPath, isScanning, isMoving } = row;
  const canAccept = Boolean(suggestion || manualFolderPath);
  const first = useRef<HTMLButtonElement>(null);
  const changedAt = useRef(0);
  useEffect(() => {
    changedAt.current = performance.now();
  }, [canAccept, place]);

  const act = ({ currentTarget }: MouseEvent) => {
    if (!canAccept) return void actions.scan(file.path);
    if (performance.now() - changedAt.current > READING_MS) {
      actions.onAccept(file.path, currentTarget.closest('tr'));
    }
  };
  const ignore = () => {
    first.current?.focus();
    actions.ignore(file.path);
  };
  const isBusy = canAccept ? isMoving : isScanning;
  const isOff = isBusy || (canAccept && !targetFolder(row));

  return (
    <div className="flex flex-col gap-1.5">
      <Button
        ref={first}
        size="sm"
        variant={canAccept ? 'default' : 'outline'}
        className={classNames('w-full px-1 max-lg:[&>svg]:hidden', isOff && 'opacity-50')}
        aria-disabled={isOff} // not "disabled", which would lose the focus
        onClick={(event) => isOff || act(event)}
        onKeyDown={ignoreRepeats}
      >
        <Icon canAccept={canAccept} isBusy={isBusy} />
        {canAccept ? text.accept : isScanning ? text.wait : text.aiScan}
      </Button>
      {canAccept && (
        <Button size="sm" variant="outline" className="w-full px-1" onClick={ignore}>
          {text.ignore}
        </Button>
      )}
    </div>
  );
}

function Icon({ canAccept, isBusy }: { canAccept: boolean; isBusy: boolean }) {
  if (!canAccept) return <RefreshCw className={isBusy ? 'animate-spin' : undefined} aria-hidden />;
  return isBusy ? <LoaderCircle className="animate-spin" aria-hidden /> : <Check aria-hidden />;
}

/** The focus goes on to the next note, where a key that is held down would act again. */
const ignoreRepeats = (event: KeyboardEvent) => event.repeat && event.key !== 'Tab' && event.preventDefault();
