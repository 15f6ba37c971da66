import { writeSync } from 'node:fs';

/** File descriptor to which this reporter writes the test results; test.mjs sums them up at the end. */
export const RESULTS_DESCRIPTOR = 3;

export default class ResultsReporter {
  onTestRunEnd(files, unhandledErrors) {
    const inState = (file, state) =>
      [...file.children.allTests()].filter((test) => test.result().state === state).length;
    // A file that could not be loaded has no tests to count, and must not look like success.
    const failuresIn = (file) => inState(file, 'failed') + (file.errors().length > 0 ? 1 : 0);
    const sum = (list, count) => list.reduce((total, file) => total + count(file), 0);
    const results = {
      passed: sum(files, (file) => inState(file, 'passed')),
      failed: sum(files, failuresIn) + unhandledErrors.length,
      failedTests: sum(files, failuresIn),
      failedFiles: files.filter((file) => failuresIn(file) > 0).map((file) => file.moduleId),
    };
    writeSync(RESULTS_DESCRIPTOR, JSON.stringify(results));
  }
}
