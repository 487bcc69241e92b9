/** Puts what an audit found into words for the agent. */
import type {
  AccessibilityReport,
  AccessibilityViolation,
  AuditResult,
  StoryResult,
} from '../../../common/checks/audits.ts';
import { counted } from '../../../common/text/counted.ts';
import { cutText } from '../../../common/text/cut-text.ts';
import { isRecord } from '../../../common/values/records.ts';

/**
 * The elements that are named for one violation in one story: a rule that is broken in a list is broken in every row.
 */
const MOST_ELEMENTS = 5;
/**
 * Counted after the terminal codes are gone, so they don't use up the room.
 */
const LONGEST_FAILURE = 2000;
/**
 * Holds for stdout and for stderr separately; what is kept is the beginning.
 */
const LONGEST_OUTPUT = 5000;
/** A check of a whole library can answer megabytes, which no model takes. */
const LONGEST_JSON = 50_000;
/**
 * Matches escape sequences such as the one for red: the escape character (27), then "[", the
 * parameters "31" and the final "m".
 */
const TERMINAL_CONTROL = new RegExp(`${String.fromCharCode(27)}\\[[0-?]*[ -/]*[@-~]`, 'g');

/**
 * A run of the Storybook tests brings a structured `result`; what other runners bring is told as a
 * process, with its command, exit code and output.
 */
export function formatAuditResult(auditId: string, audit: AuditResult, componentName = 'the library'): string {
  if (audit.runnerType === 'vitest-storybook') {
    const { reportType, result, stderr } = audit;
    // Only an accessibility report is put into sentences. Other results stay JSON, cut to
    // `LONGEST_JSON`.
    const report = reportType === 'a11y' ? formatA11yReport(result, componentName) : toJson(result);
    return stderr ? `${report}\n${stderr.replace(TERMINAL_CONTROL, '')}` : report;
  }
  // Gives a list to spread: a heading and its text, or nothing where the text is blank, so that no
  // heading stands alone.
  const section = (title: string, text: string) => (text.trim() ? [`--- ${title} ---`, text] : []);
  return [
    `Audit "${auditId}" — exit code ${audit.exitCode}`,
    `Command: ${audit.command} ${audit.args.join(' ')}`,
    ...(audit.stopped ? [`It did not run to its end: ${audit.stopped}`] : []),
    ...section('stdout', audit.stdout.slice(0, LONGEST_OUTPUT)),
    ...section('stderr', audit.stderr.slice(0, LONGEST_OUTPUT)),
    ...(audit.parsed === undefined ? [] : section('parsed', toJson(audit.parsed))),
    ...section('parse error', audit.parseError ?? ''),
  ].join('\n');
}

/** `name` says what was audited. */
export function formatA11yReport(report: unknown, name: string): string {
  // An error ends the report here, before the missing stories could be taken for a setup without
  // any.
  if (isRecord(report) && report.error) {
    return [`Error: ${report.error}`, report.stderr].filter(Boolean).join('\n');
  }
  // The report is `unknown`, so a list that is missing or malformed counts as empty and ends in
  // the "No test results" answer instead of throwing.
  const files = isRecord(report) ? listOf<AccessibilityReport['testResults'][number]>(report.testResults) : [];
  const stories = files.flatMap((file) => listOf<StoryResult>(file.assertionResults)).map(readStory);
  // The messages of the files go along, since they may say why a file has no stories.
  if (stories.length === 0) {
    return [
      `No test results found for "${name}". Ensure stories exist and Storybook Vitest addon is configured.`,
      ...files.flatMap(({ message }) => message || []),
    ].join('\n');
  }
  const failed = stories.filter(({ violations }) => violations > 0);
  const blocks = stories.map(({ text }) => text);
  // Has to come before the check for `failed`: stories without data have no violations either and
  // would be reported as passed.
  if (!stories.some(({ isAudited }) => isAudited)) {
    return [
      `No accessibility data for "${name}" (${counted(stories.length, 'story', 'stories')}): nothing was checked. Ensure that Storybook's accessibility addon is configured.`,
      '',
      ...blocks,
    ].join('\n');
  }
  if (failed.length === 0) {
    // Undecided results don't fail an audit, but they keep the header from ending in a plain pass:
    // stories with 1 and 2 of them add up to 3 to look at.
    const open = stories.reduce((sum, { undecided }) => sum + undecided, 0);
    const rest = open > 0 ? `, but a person has to look at ${counted(open, 'result')}:` : '.';
    const which = stories.length === 1 ? 'the one story' : `all ${stories.length} stories`;
    return [`Accessibility audit passed for ${which} of "${name}"${rest}`, '', ...blocks].join('\n');
  }
  // Stories with 2, 0 and 1 violations give "Found 3 accessibility violation(s) across 2/3
  // stories". The blocks below include the stories that passed.
  const total = failed.reduce((sum, { violations }) => sum + violations, 0);
  const header = `Found ${total} accessibility violation(s) across ${failed.length}/${stories.length} stories for "${name}":`;
  return [header, ...blocks].join('\n\n');
}

interface ReadStory {
  /** There is an answer, if only a failure. */
  isAudited: boolean;
  /**
   * A story that failed without a report counts as 1.
   */
  violations: number;
  /** Results that only a person can judge. */
  undecided: number;
  text: string;
}

function readStory({ title, status, failureMessages, meta }: StoryResult): ReadStory {
  const story = `Story "${title || 'unknown'}" —`;
  const report = listOf<{ type: string; result?: Record<string, unknown> }>(meta?.reports).find(
    ({ type }) => type === 'a11y',
  );
  // A report takes precedence over the status: when there is one, the failure messages aren't
  // read.
  if (report) {
    const violations = listOf<AccessibilityViolation>(report.result?.violations);
    const undecided = listOf<AccessibilityViolation>(report.result?.incomplete);
    const text =
      violations.length === 0
        ? `${story} passed (${listOf(report.result?.passes).length} checks)`
        : `${story} ${violations.length} violation(s):\n${violations.map(violationText).join('\n\n')}`;
    // Added to a story that passed as well as to one with violations.
    const toSee =
      undecided.length > 0 ? `\n  For a person to look at:\n${undecided.map(violationText).join('\n\n')}` : '';
    return { isAudited: true, violations: violations.length, undecided: undecided.length, text: text + toSee };
  }
  // Becomes false for a story that didn't fail and '' for one that failed without a message; both
  // end as "no a11y data".
  const failure = status === 'failed' && listOf<string>(failureMessages).join('\n').replace(TERMINAL_CONTROL, '');
  return failure
    ? {
        isAudited: true,
        violations: 1,
        undecided: 0,
        text: `${story} 1 violation(s):\n  ${failure.slice(0, LONGEST_FAILURE)}`,
      }
    : { isAudited: false, violations: 0, undecided: 0, text: `${story} no a11y data` };
}

function violationText({ id, impact, description, helpUrl, nodes }: AccessibilityViolation): string {
  const elements = listOf<AccessibilityViolation['nodes'][number]>(nodes);
  // Zero or less while all elements fit. Of 7 elements, 5 are named and "… and 2 more" follows.
  const others = elements.length - MOST_ELEMENTS;
  return [
    `  [${(impact || 'unknown').toUpperCase()}] ${id}: ${description}`,
    `    Help: ${helpUrl}`,
    '    Affected elements:',
    ...elements
      .slice(0, MOST_ELEMENTS)
      .flatMap(({ html, failureSummary }) => [`    - ${html}`, `      Fix: ${failureSummary}`]),
    ...(others > 0 ? [`    … and ${others} more`] : []),
  ].join('\n');
}

/**
 * `Entry` is the caller's claim and isn't checked. Dropping null and undefined entries is what
 * lets callers destructure the rest.
 */
function listOf<Entry>(value: unknown): Entry[] {
  return Array.isArray(value) ? value.filter((entry) => entry !== null && entry !== undefined) : [];
}

/**
 * `JSON.stringify` answers undefined for undefined or a function, whatever its type says, hence
 * the fallback.
 */
function toJson(value: unknown): string {
  return cutText(JSON.stringify(value, null, 2) ?? '', LONGEST_JSON);
}
