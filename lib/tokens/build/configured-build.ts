/*
 * Runs the project's declared token build for one brand and hands back what it printed. A missing
 * declaration, an approval or write check that throws, or a non-zero exit code each ends the call
 * with an error.
 */
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { requireWritable } from '../../files/outward-links.ts';
import { tokenBuildArgs } from '../../layout/token-paths.ts';
import { requireApproval } from '../../permissions/approved-commands.ts';
import { tokenBuildCommands } from '../../permissions/project-commands.ts';
import type { ProcessOutput } from '../../process/run-process.ts';
import { runScript } from '../../process/run-script.ts';

/** Runs the token build that the project declares for itself. */
export async function runConfiguredTokenBuild(
  projectRoot: string,
  layout: TokenLayout,
  brand: string,
): Promise<ProcessOutput> {
  const { build, modes } = layout;
  if (!build) throw new Error('This project declares no token build.');
  await requireApproval(projectRoot, tokenBuildCommands(layout));
  for (const path of layout.builtCss) requireWritable(path);
  // The args after the spread replace those in build. The two mode variables are set only when the
  // layout has modes; contexts of light and dark arrive as "light,dark".
  const { command, args, cwd, stdout, stderr, exitCode } = await runScript(
    {
      ...build,
      args: tokenBuildArgs(build, brand),
      env: {
        CORVALEN_BRAND: brand,
        CORVALEN_TOKENS_DIR: layout.baseDir,
        CORVALEN_PROJECT_ROOT: layout.projectRoot,
        ...(modes && { CORVALEN_MODES: modes.contexts.join(','), CORVALEN_DEFAULT_MODE: modes.defaultContext }),
      },
    },
    { projectRoot, scripts: [] },
  );
  if (exitCode === 0) return { stdout, stderr };
  // Stdout is quoted only when stderr is blank. With both blank the message ends in a full stop.
  const output = stderr.trim() || stdout.trim();
  throw new Error(
    `Token build failed (${[command, ...args].join(' ')} in ${cwd}, exit ${exitCode})${output ? `:\n${output}` : '.'}`,
  );
}
