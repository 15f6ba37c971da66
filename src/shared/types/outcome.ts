/** How an edit went; `message` says what was wrong. */
export interface EditOutcome {
  success: boolean;
  message?: string;
}

export interface TestOutcome {
  success: boolean;
  message: string;
}
