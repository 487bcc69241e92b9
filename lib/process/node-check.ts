import type { NodeNpmCheck } from '../../common/account/settings.ts';
import { isPackaged } from './node-paths.ts';
import { type ExecOptions, execNode, execNpm } from './spawn-utils.ts';

const NODE_FLOOR = 18;
const NPM_FLOOR = 9;
const PROBE_LIMIT_MS = 20_000;

/** Whether the Node.js and npm of the given choice can run the libraries' tools. Leaves the choice in effect alone. */
export async function validateNodeNpm(useSystemNode: boolean): Promise<NodeNpmCheck> {
  const own = isPackaged() && !useSystemNode;
  const options = { useSystemNode, timeout: PROBE_LIMIT_MS };
  const node = await versionOf(execNode, options);
  const npm = await versionOf(execNpm, options);
  const nodeOk = node.major >= NODE_FLOOR;
  const npmOk = npm.major >= NPM_FLOOR;

  const errors: string[] = [];
  if (node.failure !== null) {
    errors.push(
      own
        ? `Bundled Node.js could not be launched (${node.failure}). The app's runtime may be missing; reinstall.`
        : `Node.js not found in PATH (${node.failure}). Install Node.js 18+ from https://nodejs.org or disable "Use system Node.js" to fall back to the bundled runtime.`,
    );
  } else if (!nodeOk) {
    errors.push(
      own
        ? `Bundled Node.js reports ${node.version} — version 18+ required. The app's runtime may be corrupt; reinstall.`
        : `Node.js ${node.version} found — version 18+ required`,
    );
  }
  if (npm.failure !== null) {
    errors.push(
      own
        ? `Bundled npm could not be launched (${npm.failure}). The app's runtime may be missing; reinstall.`
        : `npm not found in PATH (${npm.failure}). Install npm 9+ or disable "Use system Node.js" to fall back to the bundled runtime.`,
    );
  } else if (!npmOk) {
    errors.push(
      own
        ? `Bundled npm reports ${npm.version} — version 9+ required. The app's runtime may be corrupt; reinstall.`
        : `npm ${npm.version} found — version 9+ required`,
    );
  }
  return { nodeVersion: node.version, npmVersion: npm.version, nodeOk, npmOk, errors };
}

async function versionOf(probe: typeof execNode, options: ExecOptions) {
  try {
    const version = (await probe(['--version'], options)).stdout.trim();
    return { version, major: Number.parseInt(version.replace(/^v/, ''), 10), failure: null };
  } catch (error) {
    return { version: '', major: 0, failure: error instanceof Error ? error.message : '' };
  }
}
