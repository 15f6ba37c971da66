import { CircleAlert, CircleCheck } from 'lucide-react';

import { classNames } from '../../lib/class-names';
import { showInFull } from '../../lib/show-in-full';
import { TestReport } from './TestReport';

interface TestNoteProps {
  success: boolean;
  message: string;
}

/** How a test went. A success is told as it is given, a failure in the words of the window. */
export function TestNote({ success, message }: TestNoteProps) {
  const Icon = success ? CircleCheck : CircleAlert;
  return (
    <div
      ref={showInFull}
      role="status"
      className={classNames(
        'flex gap-2 rounded-md px-3 py-2 text-sm wrap-anywhere',
        success ? 'bg-success/10 text-success' : 'bg-destructive/10 text-destructive',
      )}
    >
      <Icon className="mt-0.5 size-4 shrink-0" aria-hidden />
      <div className="min-w-0">
        {success ? <p className="line-clamp-4">{message}</p> : <TestReport message={message} />}
      </div>
    </div>
  );
}
