import { writeSync } from 'node:fs';

/** File descriptor to which this reporter writes a summary of the test results; test.mjs prints it at the end. */
export const RESULTS_DESCRIPTOR = 3;

export default class ResultsReporter {
  onTestRunEnd(files, unhandledErrors) {
    const tests = files.flatMap((file) => [...file.children.allTests()]);
    const inState = (state) => tests.filter((test) => test.result().state === state).length;
    // A file that could not be loaded has no tests to count, and must not look like success.
    const broken = files.filter((file) => file.errors().length > 0).length;
    const failed = inState('failed') + broken + unhandledErrors.length;
    writeSync(RESULTS_DESCRIPTOR, `${inState('passed')} passed, ${failed} failed`);
  }
}
