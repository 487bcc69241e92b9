/** What an audit of a component answers, by the runner that its platform declares. */
export type AuditResult = TestRunnerAudit | CommandAudit;

export interface TestRunnerAudit {
  runnerType: 'vitest-storybook';
  /** "a11y" for accessibility; decides how the report is read. */
  reportType?: string;
  /**
   * The runner's JSON report, an `AccessibilityReport` for "a11y", or an `AuditError`. It comes from a program of the
   * user's library, so it may be anything.
   */
  result: unknown;
  /** Only when the runner has tested nothing: its report doesn't say why. */
  stderr?: string;
}

export interface CommandAudit {
  runnerType: 'shell';
  command: string;
  args: string[];
  stdout: string;
  stderr: string;
  exitCode: number;
  /** Why it has no exit code of its own: it could not be started, or was stopped. */
  stopped?: string;
  /** Only when the audit declares JSON and its output was some. */
  parsed?: unknown;
  parseError?: string;
}

export interface AuditError {
  error: string;
  stdout?: string;
  stderr?: string;
}

/** The part of the test runner's JSON report that tells of accessibility. */
export interface AccessibilityReport {
  testResults: {
    assertionResults: StoryResult[];
    /** Why the file could not be loaded. */
    message?: string;
  }[];
}

export interface StoryResult {
  title?: string;
  status: string;
  failureMessages?: string[];
  meta?: { reports?: { type: string; result?: AccessibilityFindings }[] };
}

export interface AccessibilityFindings {
  violations: AccessibilityViolation[];
  passes: unknown[];
  /** What no program can decide, such as the contrast on a picture. */
  incomplete?: AccessibilityViolation[];
}

export interface AccessibilityViolation {
  id: string;
  impact?: string | null;
  description: string;
  helpUrl: string;
  nodes: { html: string; failureSummary: string }[];
}
