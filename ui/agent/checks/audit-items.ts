import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import { counted } from '../../../common/text/counted.ts';
import { areAsChecked, type CheckedFiles } from './checked-files.ts';

/** "outdated" for what was true of the files as they were. */
export type AuditStatus = 'passed' | 'failed' | 'pending' | 'running' | 'outdated';

export interface AuditOutcome {
  status: AuditStatus;
  /** Why the check failed or didn't run, in one line. */
  reason?: string;
  /** A line each; the agent can be asked to mend them one by one. */
  issues?: string[];
}

export interface AuditItem extends AuditOutcome {
  id: string;
  label: string;
  /** The agent's tool that checks it. */
  toolName: string;
}

type ToolEvent = Extract<AgentEvent, { type: 'tool_use_start' | 'tool_result' }>;

export const RUNNING: AuditOutcome = { status: 'running' };
const NOT_RUN: AuditOutcome = { status: 'pending' };

/** A result that takes the place of an earlier one. */
export const CHANGED_SINCE = 'The component has changed since the last check.';

type Check = Pick<AuditItem, 'id' | 'label' | 'toolName'> & { files: readonly (keyof CheckedFiles)[] };

const CHECKS: readonly Check[] = [
  { id: 'css', label: 'CSS Validation', toolName: 'validate_css', files: ['css'] },
  { id: 'a11y', label: 'A11y Validation', toolName: 'check_accessibility', files: ['tsx', 'css', 'stories'] },
  { id: 'composition', label: 'Composition Validation', toolName: 'validate_composition', files: ['tsx'] },
];

/**
 * `now` is what the files hold once a run has ended: whatever it was checking then was never told. Null while it goes on,
 * since it may check a text before it writes it.
 */
export function auditItems(events: readonly AgentEvent[], now: CheckedFiles | null): AuditItem[] {
  return CHECKS.map(({ files, ...check }) => {
    const event = lastToolEvent(events, check.toolName);
    const outcome = auditItemStatus(check.toolName, event);
    if (!now || !event) return { ...check, ...outcome };
    if (event.type === 'tool_use_start') return { ...check, ...NOT_RUN };
    return { ...check, ...(areAsChecked(event, files, now) ? outcome : outdated(outcome)) };
  });
}

/** What is left to be mended may be mended by now, and what had passed may be broken. */
const outdated = ({ status, reason }: AuditOutcome): AuditOutcome => ({
  status: 'outdated',
  ...(status === 'failed' && reason !== undefined && { reason }),
});

export const failedChecks = (events: readonly AgentEvent[], now: CheckedFiles | null): AuditItem[] =>
  auditItems(events, now).filter(({ status }) => status === 'failed');

/** The newest result of each check. */
export function lastChecks(events: readonly AgentEvent[]): ToolResultEvent[] {
  const results = events.filter((event) => event.type === 'tool_result');
  return CHECKS.flatMap(({ toolName }) => results.findLast(({ name }) => name === toolName) ?? []);
}

export function lastToolEvent(events: readonly AgentEvent[], toolName: string): ToolEvent | undefined {
  return events.findLast(
    (event): event is ToolEvent =>
      (event.type === 'tool_use_start' || event.type === 'tool_result') && event.name === toolName,
  );
}

export function auditItemStatus(toolName: string, event: ToolEvent | undefined): AuditOutcome {
  if (!event) return NOT_RUN;
  if (event.type === 'tool_use_start') return RUNNING;
  return outcomeOf(toolName, event);
}

/** What a validator tells the model. */
const FOUND = /^Found (\d+) (?:.* )?issue\(s\):$/;

function outcomeOf(toolName: string, { result, is_error }: ToolResultEvent): AuditOutcome {
  const text = result.trim();
  if (text === CHANGED_SINCE) return { status: 'outdated' };
  const failed = (sentence: string, issues?: string[]): AuditOutcome => ({
    status: 'failed',
    reason: firstLineOf(text).replace(FOUND, (_, count) => `${counted(Number(count), 'issue')} found`) || sentence,
    ...(issues && { issues }),
  });
  if (is_error) return failed('Validation failed.', bulletItems(text));
  if (toolName !== 'check_accessibility') {
    return /^valid\b/i.test(text) ? { status: 'passed' } : failed('Validation failed.', bulletItems(text));
  }
  // A platform may have the audit done by a command of its own, which tells by its exit code.
  const passing = /^(?:accessibility audit passed|audit "check_accessibility" — exit code 0$)/i;
  if (!passing.test(firstLineOf(text))) return failed('Accessibility audit failed.');
  const forPeople = /a person has to look at \d+ results?/.exec(firstLineOf(text))?.[0];
  return { status: 'passed', ...(forPeople && { reason: `${forPeople.replace('a', 'A')}.` }) };
}

export const firstLineOf = (text: string): string => text.split(/\r?\n/, 1)[0]?.trim() ?? '';

/** The points of a list, without their hyphens. */
export function bulletItems(text: string): string[] {
  return text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .flatMap((line) => (line.startsWith('- ') ? line.slice(2).trim() || [] : []));
}
