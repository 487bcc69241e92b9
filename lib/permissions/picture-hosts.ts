/**
 * Where pictures may come from. The address of a picture can carry away what the agent has read, so a host counts as
 * known only when the designer has named it, or the project in what people write.
 */
import { join } from 'node:path';
import { SYSTEM_GUIDANCE_FILENAME } from '../../common/project/system-guidance.ts';
import { hostsIn } from '../../common/text/web-addresses.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';
import { isPermitted } from './permission.ts';

/** The designer and the team write them, and the agent at most with their consent to each change. */
const NAMING_FILES = [SYSTEM_GUIDANCE_FILENAME, 'DESIGN.md', CORVALEN_CONFIG_FILENAME];

/** Fails unless the host of a picture is known or the user allows it. `named` are hosts that the designer has named. */
export async function requireKnownHost(
  projectRoot: string,
  { host, href }: URL,
  named: readonly string[],
  signal?: AbortSignal,
): Promise<void> {
  const isNamed = (hosts: readonly string[]) => hosts.some((one) => host === one || host.endsWith(`.${one}`));
  if (isNamed(named) || isNamed(await projectHosts(projectRoot))) return;
  if (await isPermitted(projectRoot, [{ kind: 'picture', host, address: href, approval: { host } }], signal)) return;
  throw new Error(
    `The designer did not allow a picture from ${host}. Go on without it, or ask them for the picture itself.`,
  );
}

async function projectHosts(projectRoot: string): Promise<string[]> {
  const texts = NAMING_FILES.map((name) => readTextLeniently(join(projectRoot, name)));
  return (await Promise.all(texts)).flatMap(hostsIn);
}
