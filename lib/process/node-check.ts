import type { NodeNpmCheck } from '../../common/account/settings.ts';
import { isPackaged } from './node-paths.ts';
import { type ExecOptions, execNode, execNpm } from './spawn-utils.ts';

const PROBE_LIMIT_MS = 20_000;

/** A tool that has to be new enough, and how it comes onto a computer. */
interface Required {
  name: string;
  floor: number;
  install: string;
}

const NODE: Required = { name: 'Node.js', floor: 18, install: 'Install Node.js 18+ from https://nodejs.org' };
const NPM: Required = { name: 'npm', floor: 9, install: 'Install npm 9+' };

/** Whether the Node.js and npm of the given choice can run the libraries' tools. Leaves the choice in effect alone. */
export async function validateNodeNpm(useSystemNode: boolean): Promise<NodeNpmCheck> {
  const isOwn = isPackaged() && !useSystemNode;
  const options = { useSystemNode, timeout: PROBE_LIMIT_MS };
  const node = await probe(NODE, execNode, options, isOwn);
  const npm = await probe(NPM, execNpm, options, isOwn);
  const errors = [node, npm].flatMap(({ error }) => error ?? []);
  return {
    nodeVersion: node.version,
    npmVersion: npm.version,
    nodeOk: node.error === null,
    npmOk: npm.error === null,
    errors,
  };
}

/** `isOwn`: it is the one that came with the application. */
async function probe({ name, floor, install }: Required, run: typeof execNode, options: ExecOptions, isOwn: boolean) {
  try {
    const version = (await run(['--version'], options)).stdout.trim();
    if (Number.parseInt(version.replace(/^v/, ''), 10) >= floor) return { version, error: null };
    const error = isOwn
      ? `Bundled ${name} reports ${version} — version ${floor}+ required. The app's runtime may be corrupt; reinstall.`
      : `${name} ${version} found — version ${floor}+ required`;
    return { version, error };
  } catch (failure) {
    const cause = failure instanceof Error ? failure.message : '';
    const error = isOwn
      ? `Bundled ${name} could not be launched (${cause}). The app's runtime may be missing; reinstall.`
      : `${name} not found in PATH (${cause}). ${install} or disable "Use system Node.js" to fall back to the bundled runtime.`;
    return { version: '', error };
  }
}
