/** The services that another version's studio syncs with, in a process of their own. Its checkout is the only argument. */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { answerCalls } from './studio-services.ts';

const handlersOf = (family: string) =>
  import(pathToFileURL(join(process.argv[2] as string, 'ipc-handlers', `${family}.ts`)).href);
const { registerComponentSyncHandlers } = await handlersOf('sync');
const { registerCloudProjectHandlers } = await handlersOf('cloud-projects');
answerCalls([...registerComponentSyncHandlers(), ...registerCloudProjectHandlers({ window: {} })]);
