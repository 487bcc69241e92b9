/** Runs a component's stories as tests, by the library's own Vitest in a real browser. */
import { existsSync } from 'node:fs';
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AuditError, TestRunnerAudit } from '../../common/checks/audits.ts';
import { componentCodeName } from '../../common/components/component-file-names.ts';
import { renderNameTemplate } from '../../common/components/component-names.ts';
import { isRecord } from '../../common/values/records.ts';
import { renderingFiles } from '../components/rendering-files.ts';
import { rm } from '../files/held-files.ts';
import { findPackageDir } from '../files/installed-packages.ts';
import { portableRelative } from '../files/portable-path.ts';
import { declaredLibraryRoot } from '../layout/library-root.ts';
import { type PlatformContext, projectOf } from '../layout/platform-context.ts';
import { previewEnvironment } from '../permissions/previews.ts';
import {
  CORVALEN_A11Y_AUDIT_ENV,
  CORVALEN_TEST_BROWSER_ENV,
  ensureStorybookVitestConfig,
  testSettings,
} from '../platforms/storybook-vitest.ts';
import { type ExecOptions, execNpx, INSTALLED_ONLY } from '../process/spawn-utils.ts';
import { chooseBrowser } from './browser-choice.ts';
import { captured, MOST_OUTPUT, TIME_LIMIT_MS } from './captured-run.ts';

const REPORT_START = '{"numTotal';
const LONGEST_OUTPUT = 5000;
/** Vitest would let the page of a story write any file of the library, such as the settings that run at its next start. */
const PAGES_ONLY_SHOW = ['--api.allowWrite=false', '--api.allowExec=false'];

export interface CheckContext {
  platform: PlatformContext;
  /** An installed browser, for when the one that the library's tests ask for can't be had. */
  standInBrowser: string | null;
  /** Ends the check, and all that it has started. */
  signal?: AbortSignal | undefined;
}

export async function runStorybookTests(
  runner: Record<string, unknown>,
  componentName: string | undefined,
  { platform, standInBrowser, signal }: CheckContext,
): Promise<TestRunnerAudit> {
  const { conventions, componentsDir, dsLibDir } = platform;
  if (!componentName) throw new Error('vitest-storybook audit requires componentName');
  const { directory, stories } = renderingFiles(conventions, componentsDir, componentName);
  const named = renderNameTemplate(String(runner.filter ?? ''), componentCodeName(conventions, componentName));
  const file = [named && join(directory, named), stories].find((path) => path && existsSync(path));
  if (!file) throw new Error(`Stories file not found: ${named || portableRelative(directory, stories)}`);

  // A library that lives elsewhere is never given files.
  if (declaredLibraryRoot(conventions) === null && findPackageDir(dsLibDir, '@storybook/addon-vitest') !== null) {
    await ensureStorybookVitestConfig(dsLibDir);
  }
  // Only settings that ask for it start another browser than the one that the library's Playwright wants.
  const settings = [...(await testSettings(dsLibDir)).values()];
  const takesOther = settings.some((text) => text.includes(CORVALEN_TEST_BROWSER_ENV));
  const browser = await chooseBrowser(takesOther ? standInBrowser : null, dsLibDir);
  const project = String(runner.project ?? '');
  const { result, stderr } = await reportedTests(
    dsLibDir,
    { project, file: portableRelative(dsLibDir, file) },
    {
      timeout: TIME_LIMIT_MS,
      maxBuffer: MOST_OUTPUT,
      ...(signal && { signal }),
      env: previewEnvironment(projectOf(platform), {
        ...process.env,
        ...INSTALLED_ONLY,
        FORCE_COLOR: '0',
        STORYBOOK_DISABLE_TELEMETRY: '1',
        [CORVALEN_A11Y_AUDIT_ENV]: '1',
        ...(browser !== null && { [CORVALEN_TEST_BROWSER_ENV]: browser }),
      }),
    },
  );
  return {
    runnerType: 'vitest-storybook',
    ...(typeof runner.reportType === 'string' && { reportType: runner.reportType }),
    result,
    // A browser that didn't start, or a file that the stories import and that isn't there.
    ...(isRecord(result) && result.numTotalTests === 0 && { stderr: stderr.slice(0, LONGEST_OUTPUT) }),
  };
}

/** Vitest 4 prints its report, Vitest 5 puts it into a folder of the library, so each is given a file for it. */
export async function reportedTests(
  libraryDir: string,
  { project, file }: { project: string; file: string },
  options: ExecOptions,
): Promise<{ result: unknown; stderr: string }> {
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-tests-'));
  try {
    const report = join(folder, 'report.json');
    const args = ['vitest', 'run', '--project', project, '--reporter=json', `--outputFile.json=${report}`];
    args.push(...PAGES_ONLY_SHOW, file);
    const { output, stopped } = await captured(execNpx(args, { ...options, cwd: libraryDir }));
    const stderr = stopped ? `The test run was cut off: ${stopped}.\n${output.stderr}` : output.stderr;
    const written = await readFile(report, 'utf8').catch(() => output.stdout);
    return { result: interpretVitestStorybookOutput(written, stderr, project), stderr };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** The report, which may stand after whatever else Vitest has to say, or why there is none. */
export function interpretVitestStorybookOutput(stdout: string, stderr: string, project: string): unknown {
  if (`${stdout}\n${stderr}`.includes('No projects matched the filter')) {
    return {
      error: `This library has no "${project}" Vitest project, so the accessibility audit can't run. Add one with Storybook's Vitest addon (https://storybook.js.org/docs/writing-tests/integrations/vitest-addon). The canvas A11y panel works meanwhile.`,
    } satisfies AuditError;
  }
  try {
    const start = stdout.indexOf(REPORT_START);
    if (start !== -1) return JSON.parse(stdout.slice(start));
  } catch {
    // Cut off, by the time limit or the cap.
  }
  return {
    error: 'Failed to parse vitest output',
    stdout: stdout.slice(0, LONGEST_OUTPUT),
    stderr: stderr.slice(0, LONGEST_OUTPUT),
  } satisfies AuditError;
}
