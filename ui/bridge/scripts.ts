import { scripts } from '../../common/contract/scripts.ts';
import { client } from './client.ts';

export const listScripts = client(
  scripts.listScripts,
  () => undefined,
  (reply) => reply.scripts,
);
export const runScript = client(scripts.runScript);
