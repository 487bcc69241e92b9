/** What the files of a project can have run: whoever runs such a command and whoever asks about it read it here. */
import { readdir } from 'node:fs/promises';
import { resolve } from 'node:path';
import { effectiveAudits } from '../../common/checks/platform-audits.ts';
import {
  conventionText,
  conventionValue,
  type PlatformConventions,
} from '../../common/platforms/platform-conventions.ts';
import { isValidPlatformId } from '../../common/platforms/platform-ids.ts';
import { commandLine, type ProjectCommand } from '../../common/project/project-commands.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { isRecord } from '../../common/values/records.ts';
import { passOver } from '../files/expected-failure.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';
import { platformLibraryDir, storybookCwd } from '../layout/library-root.ts';
import { readConventionsLeniently } from '../layout/platform-context.ts';
import { platformsFolder } from '../layout/project-paths.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { declaredScripts } from '../process/run-script.ts';

/** Everything that `corvalen.yml` and the platforms' settings name. What can't be read names nothing. */
export async function projectCommands(projectRoot: string): Promise<ProjectCommand[]> {
  const platforms = ((await readdir(platformsFolder(projectRoot)).catch(passOver('ENOENT', 'ENOTDIR'))) ?? []).filter(
    isValidPlatformId,
  );
  const ofPlatforms = platforms.map(async (id) =>
    platformCommands(projectRoot, id, await readConventionsLeniently(projectRoot, id)),
  );
  return [...tokenBuildCommands(resolveTokenLayout(projectRoot)), ...(await Promise.all(ofPlatforms)).flat()];
}

export function tokenBuildCommands({ build, projectRoot }: TokenLayout): ProjectCommand[] {
  if (!build) return [];
  return [
    {
      file: CORVALEN_CONFIG_FILENAME,
      key: 'tokens.build',
      line: commandLine(build.command, build.args),
      cwd: resolve(projectRoot, build.cwd ?? ''),
    },
  ];
}

/** The commands of one `platform.yml`; with a key only what stands there. */
export function platformCommands(
  projectRoot: string,
  platformId: string,
  conventions: PlatformConventions,
  key?: string,
): ProjectCommand[] {
  const file = `platforms/${platformId}/platform.yml`;
  const storybook = storybookCwd(platformLibraryDir(projectRoot, platformId, conventions), conventions);
  const startCommand = conventionText(conventions, 'storybook', 'startCommand')?.trim();
  const program = (key: string, { command, args, cwd }: { command?: unknown; args?: unknown; cwd?: unknown }) => ({
    key,
    // YAML reads `[--port, 3000]` as a text and a number.
    line: commandLine(String(command), Array.isArray(args) ? args.map(String) : []),
    cwd: resolve(projectRoot, typeof cwd === 'string' ? cwd : ''),
  });
  const commands = [
    ...(startCommand ? [{ key: 'storybook.startCommand', line: startCommand, cwd: storybook }] : []),
    ...postWriteLines(conventions).map((line) => ({ key: 'hooks.postWrite', line, cwd: storybook })),
    ...declaredScripts(conventions).map((script) => program(`scripts.${script.id}`, script)),
    ...effectiveAudits(conventions).flatMap(({ id, runner }) =>
      isRecord(runner) && runner.type === 'shell' ? program(`audits.${id}`, runner) : [],
    ),
  ];
  return commands.filter((command) => !key || command.key === key).map((command) => ({ file, ...command }));
}

/** Lines for the system's shell, run after each write of a component. */
function postWriteLines(conventions: PlatformConventions): string[] {
  const declared = [conventionValue(conventions, 'hooks', 'postWrite')].flat();
  return declared.filter((line): line is string => typeof line === 'string' && line.trim() !== '');
}
