import { describeFailure, reportFailure } from '../../../../shared/describe-failure';
import type { Language } from '../../../../shared/types/settings';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { TEST_PROBLEMS } from '../settings/texts/test-problems';
import { testProblem } from './test-problem';

interface TestReportProps {
  /** As the test has reported it. */
  message: string;
  /** Stands before what was reported. */
  prefix?: string;
}

/** Why a test has failed: first what the person can do, then what the service reported. */
export function TestReport({ message, prefix = '' }: TestReportProps) {
  const language = useLanguage();
  const reason = message.replace(/^Error: /, '');
  const advice = adviceFor(reason, language);
  const report = prefix + (advice ? reportFailure : describeFailure)(reason, language);
  if (advice && report.includes(advice)) return <p>{advice}</p>;
  return (
    <>
      {advice && <p>{advice}</p>}
      <p className={classNames('line-clamp-4', advice && 'text-xs')}>{report}</p>
    </>
  );
}

/** A test may also fail on this computer, such as at the folder for its recording. */
const FILE_PROBLEM = /\b(?:EACCES|EPERM|EROFS|ENOSPC|ENOTDIR|EEXIST)\b/;

function adviceFor(reason: string, language: Language): string | undefined {
  if (FILE_PROBLEM.test(reason)) return describeFailure(reason, language);
  const problem = testProblem(reason);
  return problem && TEST_PROBLEMS[language][problem];
}
