/*
 * Finds the npm script that builds a project's tokens, without running anything. Scripts are
 * collected from the token directory upwards, narrowed to those with "token" in their name, and
 * preferred when they mention a file that exists. Only if that doesn't leave exactly one is the
 * optional selector asked, and its answer is checked against the collected scripts. Each outcome
 * carries the candidates, so a caller can still offer them when `build` is null.
 */
import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import type { BuildScriptCandidate, TokenBuildDetection } from '../../../common/tokens/token-import.ts';
import type { TokenBuildCommand } from '../../../common/tokens/token-layout.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { readJsonLeniently } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';

const TOKEN_SCRIPT_NAME = /token/i;
const MAX_PACKAGE_LOOKUP_DEPTH = 8;

/** The scripts of one `package.json`. */
export interface PackageScripts {
  /** The build's directory relative to the project root, "." for the root. */
  cwd: string;
  /**
   * Never empty in what collectPackageScripts returns, as packages without a script are left out.
   */
  scripts: Record<string, string>;
}

export type ScriptChoice = Pick<BuildScriptCandidate, 'cwd' | 'script'>;

/** Decides where names and files leave it open. Its answer counts only when it names a declared script. */
export type ScriptSelector = (
  packages: PackageScripts[],
  tokenDir: string,
  builtCss: string[],
) => Promise<ScriptChoice | null>;

/** Looks for the script with which the project turns its tokens into stylesheets. Never fails. */
export async function detectTokenBuild(
  root: string,
  tokenDir: string,
  { builtCss = [], selectScript = null }: { builtCss?: string[]; selectScript?: ScriptSelector | null } = {},
): Promise<TokenBuildDetection> {
  const packages = await collectPackageScripts(root, tokenDir);
  const candidates = tokenNamedCandidates(root, packages);
  // `candidates` holds every match by name, also those that the evidence ruled out.
  const undecided = (reason: string): TokenBuildDetection => ({ build: null, candidates, source: 'none', reason });
  if (packages.length === 0) return undecided('No package.json declares any scripts here.');

  const withEvidence = candidates.filter((candidate) => candidate.evidence !== null);
  // Evidence outranks a mere name. If `build:tokens` names an existing file and `lint:tokens` a
  // missing one, only the first is left and is chosen. Two scripts with evidence stay undecided.
  const decisive = withEvidence.length > 0 ? withEvidence : candidates;
  const [only, ...others] = decisive;
  if (only && others.length === 0) {
    return { build: toBuildConfig(only), candidates, source: 'unique-match', reason: null };
  }
  if (!selectScript) {
    return undecided(
      only ? `${decisive.length} scripts could be the token build.` : 'No script looks like a token build.',
    );
  }

  // A selector that rejects counts as one that gave no answer.
  const choice = await selectScript(packages, tokenDir, builtCss).catch(() => null);
  if (!choice) return undecided('Could not identify a token build script.');
  // The collected directories have no slash at the end, so `packages/ui/` has to lose its own to
  // match.
  const home = packages.find(({ cwd }) => cwd === choice.cwd.replace(/\/$/, ''));
  // A plain lookup would also find inherited names such as `toString`.
  if (!home || !Object.hasOwn(home.scripts, choice.script)) {
    return undecided(`Suggested "${choice.cwd} ${choice.script}", which is not a script in this project.`);
  }
  const build = toBuildConfig({ cwd: home.cwd, script: choice.script });
  return { build, candidates, source: 'llm', reason: null };
}

/** From the token directory up to the project root, nearest first. */
async function collectPackageScripts(root: string, tokenDir: string): Promise<PackageScripts[]> {
  const packages: PackageScripts[] = [];
  const top = resolve(root);
  let directory = resolve(root, tokenDir);
  // Level 0 is the token directory itself, so at most nine directories are read: that one and
  // eight above it.
  for (let level = 0; level <= MAX_PACKAGE_LOOKUP_DEPTH; level += 1) {
    const manifest = await readJsonLeniently(join(directory, 'package.json'));
    const declared = fieldsOf(fieldsOf(manifest).scripts);
    // Entries that aren't text are dropped. A package whose only script is the number 1 counts as
    // declaring none.
    const scripts = Object.entries(declared).filter((entry): entry is [string, string] => typeof entry[1] === 'string');
    if (scripts.length > 0) {
      packages.push({ cwd: portableRelative(top, directory) || '.', scripts: Object.fromEntries(scripts) });
    }
    // At the top of the file system dirname returns its argument, which ends the walk if the token
    // directory lies outside the root.
    if (directory === top || directory === dirname(directory)) break;
    directory = dirname(directory);
  }
  return packages;
}

function tokenNamedCandidates(root: string, packages: PackageScripts[]): BuildScriptCandidate[] {
  return packages.flatMap((home) =>
    Object.entries(home.scripts)
      .filter(([script]) => TOKEN_SCRIPT_NAME.test(script))
      .map(([script, command]) => ({ cwd: home.cwd, script, command, evidence: evidenceFor(root, home, command) })),
  );
}

/** The first file that a script's body names and that exists, relative to the project root. */
function evidenceFor(root: string, { cwd }: PackageScripts, command: string): string | null {
  // Splitting at quotes and "=" as well gets `x.json` out of `--config="x.json"`. The words are
  // resolved against the package's directory because npm runs scripts there.
  const file = command
    .split(/[\s'"=]+/)
    .filter((word) => /\.([cm]?[jt]s|json)$/.test(word))
    .map((word) => resolve(root, cwd, word))
    .find((path) => existsSync(path));
  return file ? portableRelative(resolve(root), file) : null;
}

/**
 * For the root `cwd` is left out, not written as ".".
 */
function toBuildConfig({ cwd, script }: ScriptChoice): TokenBuildCommand {
  return { command: 'npm', args: ['run', script], ...(cwd !== '.' && { cwd }) };
}
