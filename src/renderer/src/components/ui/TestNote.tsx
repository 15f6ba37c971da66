import { CircleAlert, CircleCheck } from 'lucide-react';

import { describeFailure } from '../../../../shared/describe-failure';
import type { Language } from '../../../../shared/types/settings';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { showInFull } from '../../lib/show-in-full';
import { TEST_PROBLEMS } from '../settings/texts/test-problems';
import { testProblem } from './test-problem';

interface TestNoteProps {
  success: boolean;
  message: string;
}

/** How a test went. A failure says first what the person can do, then what the service reported. */
export function TestNote({ success, message }: TestNoteProps) {
  const language = useLanguage();
  const Icon = success ? CircleCheck : CircleAlert;
  const advice = success ? undefined : adviceFor(message, language);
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
        {advice && <p>{advice}</p>}
        <p className={classNames('line-clamp-4', advice && 'text-xs')}>{message}</p>
      </div>
    </div>
  );
}

/** A test may also fail on this computer, such as at the folder for its recording. */
const FILE_PROBLEM = /\b(?:EACCES|EPERM|EROFS|ENOSPC|ENOTDIR|EEXIST)\b/;

function adviceFor(message: string, language: Language): string | undefined {
  if (FILE_PROBLEM.test(message)) return describeFailure(message, language);
  const problem = testProblem(message);
  return problem && TEST_PROBLEMS[language][problem];
}
