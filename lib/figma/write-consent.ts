import { approveForNow, isPermitted } from '../permissions/permission.ts';
import { stoppable } from '../process/stoppable.ts';
import { parseFigmaUrl } from './figma-link.ts';
import type { PluginOperations } from './plugin-operations.ts';

/** Whoever writes. Without a conversation, every time is the first. */
interface Writer {
  conversation?: string | undefined;
  stopAs?: string | undefined;
}
type Reply = Promise<{ result: string }>;

const approvalFor = (fileKey: string, conversation: string = crypto.randomUUID()) => ({ figma: fileKey, conversation });

/** Files of a team are no file of the project, and nothing here brings them back: the user says which may be changed. */
export async function inFigmaFile(
  plugin: Pick<PluginOperations, 'status'>,
  { conversation, stopAs, ...target }: Writer & ({ fileKey: string } | { url: string }),
  write: () => Reply,
): Reply {
  const fileKey = 'url' in target ? parseFigmaUrl(target.url).fileKey : target.fileKey;
  const open = await plugin.status().catch(() => null);
  const isOpen = open?.fileKey === fileKey && open.fileName;
  // Of a link only the key counts: the name in it can be anything.
  const file = isOpen ? `"${open.fileName}"` : `https://www.figma.com/design/${encodeURIComponent(fileKey)}`;
  await requirePermit(file, false, approvalFor(fileKey, conversation), stopAs);
  return write();
}

/** Makes a file, into which the same conversation then writes without another question. */
export async function inNewFigmaFile(
  { name, conversation, stopAs }: Writer & { name: string },
  create: () => Reply,
): Reply {
  await requirePermit(`"${name}"`, true, approvalFor(''), stopAs);
  const created = await create();
  const named = created.result.matchAll(/(?:figma\.com\/\w+\/|file_?key"?\s*[:=]\s*"?)([\w-]+)/gi);
  const [fileKey, ...others] = new Set([...named].map(([, key = '']) => key));
  // The answer may repeat the name, in which the agent can have put another file's key.
  const isNew = fileKey !== undefined && others.length === 0 && !name.includes(fileKey);
  if (isNew && conversation) approveForNow(approvalFor(fileKey, conversation));
  return created;
}

async function requirePermit(
  file: string,
  isNew: boolean,
  approval: ReturnType<typeof approvalFor>,
  stopAs: string | undefined,
): Promise<void> {
  const permits = [{ kind: 'figma file', file, isNew, approval } as const];
  if (await stoppable(stopAs, (signal) => isPermitted('', permits, signal))) return;
  throw new Error(
    `The designer did not allow ${isNew ? 'the new Figma file' : 'a change to the Figma file'} ${file}. Go on without it, and tell them what it was for.`,
  );
}
