/** The named checks that a platform declares for its components. */
import type { AuditResult, CommandAudit } from '../../common/checks/audits.ts';
import { effectiveAudits } from '../../common/checks/platform-audits.ts';
import { renderNameTemplate } from '../../common/components/component-names.ts';
import type { AuditArguments } from '../../common/contract/audits.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import { requireApproval, requirePrograms } from '../permissions/approved-commands.ts';
import { platformCommands } from '../permissions/project-commands.ts';
import { getBundledEnv } from '../process/node-paths.ts';
import { runProcess } from '../process/run-process.ts';
import { captured, MOST_OUTPUT, TIME_LIMIT_MS } from './captured-run.ts';
import { type CheckContext, runStorybookTests } from './storybook-tests.ts';

interface AuditContext extends CheckContext {
  projectRoot: string;
}

/** Runs an audit of the platform. What a check finds, and one that breaks, are results; only a wrong request fails. */
export async function runAudit(auditId: string, args: AuditArguments, context: AuditContext): Promise<AuditResult> {
  // Looked up among the effective audits rather than in the raw declaration. An unknown id is a
  // wrong request, so it throws.
  const audit = effectiveAudits(context.platform.conventions).find(({ id }) => id === auditId);
  if (!audit) throw new Error(`Audit not declared in platform.yml: ${auditId}`);
  const runner = fieldsOf(audit.runner);
  switch (runner.type) {
    case 'vitest-storybook':
      await requirePrograms(context.projectRoot, context.signal);
      return runStorybookTests(runner, args.componentName, context);
    case 'shell':
      // Awaited before the command runs, so a rejection here ends the audit with nothing started.
      // The key names this one audit, such as `audits.check`.
      await requireApproval(
        context.projectRoot,
        platformCommands(context.projectRoot, context.platform.id, context.platform.conventions, `audits.${auditId}`),
      );
      return runCommand(runner, args, context);
    default:
      throw new Error(`Unsupported audit runner type: ${JSON.stringify(audit.runner)}`);
  }
}

/**
 * Turns the loosely typed runner into a process call. A folder outside the project throws; what
 * happens to the process itself comes back as a result.
 */
async function runCommand(
  runner: Record<string, unknown>,
  { componentName }: AuditArguments,
  { projectRoot, signal }: AuditContext,
): Promise<CommandAudit> {
  const command = String(runner.command ?? '');
  // YAML reads `[--port, 3000]` as a text and a number.
  const declared = Array.isArray(runner.args) ? runner.args.map(String) : [];
  // Only the arguments are filled in, not the command or the folder: for DatePicker,
  // "{component-name}:80" becomes "date-picker:80". Without a component the placeholders are
  // passed on as they stand.
  const args = componentName ? declared.map((arg) => renderNameTemplate(arg, componentName)) : declared;
  const cwd = resolveAndValidatePath(String(runner.cwd ?? ''), projectRoot);
  if (cwd === null) throw new Error(`Audit cwd escapes project root: ${runner.cwd}`);
  // Zero, a negative number or a quoted "1500" falls back to the general limit, so a command
  // always has one.
  const timeout = typeof runner.timeout === 'number' && runner.timeout > 0 ? runner.timeout : TIME_LIMIT_MS;
  // Set after the spread, so that it wins over a value from the bundled environment.
  const env = { ...getBundledEnv(), FORCE_COLOR: '0' };
  const { output, stopped } = await captured(
    runProcess(command, args, { cwd, timeout, maxBuffer: MOST_OUTPUT, env, ...(signal && { signal }) }),
  );
  // `stopped` is left out unless the run was cut short or could not start. The parse fields appear
  // only with the JSON parser, and leave the exit code alone.
  return {
    runnerType: 'shell',
    command,
    args,
    ...output,
    ...(stopped !== null && { stopped }),
    ...(runner.parser === 'json' && parsed(output.stdout)),
  };
}

/**
 * Output that is not JSON becomes a field instead of an exception: empty output gives "Unexpected
 * end of JSON input" beside an exit code of 0.
 */
function parsed(text: string): Pick<CommandAudit, 'parsed' | 'parseError'> {
  try {
    return { parsed: JSON.parse(text) };
  } catch (error) {
    return { parseError: (error as Error).message };
  }
}
