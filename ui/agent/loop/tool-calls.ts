/**
 * Carries out the calls of one turn: what only reads all at once, token writes of one layer together, so too what the
 * designer may be asked about, and the rest in turn.
 */
import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import type { ToolResultBlock, ToolUseBlock } from '../../../common/agent/model-messages.ts';
import { isOpenToAgent } from '../../../common/project/file-rule.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { isRecord } from '../../../common/values/records.ts';
import type { UnreadableInput } from '../stream/read-message-stream.ts';
import { shrinkContentImages } from '../stream/shrink-images.ts';
import { abortFailure } from '../stream/stream-failures.ts';
import { PARALLEL_SAFE_TOOLS } from '../tools/catalogue.ts';
import { executeTool } from '../tools/execute-tool.ts';
import type { ToolServices } from '../tools/services.ts';
import { writeTokenBatch } from '../tools/token-tools.ts';
import type { TokenWrite } from '../tools/token-writes.ts';
import type { ToolContent, ToolOutcome } from '../tools/tool.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';

/** Under this name the model finds what it wrote in place of arguments: providers take only a record there. */
export const UNREADABLE_TEXT = 'not_valid_json';

export interface CallSurroundings {
  callbacks: ToolCallbacks;
  services: ToolServices;
  /** By the ids of their calls. */
  unreadable: ReadonlyMap<string, UnreadableInput>;
  now(): number;
  onEvent(event: AgentEvent): void;
}

/** Answers one result for each call, in their order. */
export async function runToolCalls(
  calls: readonly ToolUseBlock[],
  surroundings: CallSurroundings,
  signal?: AbortSignal,
): Promise<ToolResultBlock[]> {
  const results: ToolResultBlock[] = [];
  for (const group of groupCalls(calls, surroundings.callbacks)) {
    if (signal?.aborted) throw abortFailure();
    const run = group.writes.length > 1 ? runTokenWriteBatch : runToolGroup;
    results.push(...(await run(group, surroundings)));
  }
  return results;
}

interface CallGroup {
  calls: ToolUseBlock[];
  /** The write of each call, when all of them go to one token layer. */
  writes: TokenWrite[];
  /** Neighbours of one kind run together. Null for a call that runs alone. */
  kind: string | null;
}

function groupCalls(calls: readonly ToolUseBlock[], callbacks: ToolCallbacks): CallGroup[] {
  const groups: CallGroup[] = [];
  for (const call of calls) {
    const write = callbacks.offeredTools?.has(call.name) === false ? null : writeTokenCall(call);
    const kind = write ? `writes to ${write.layer}` : isParallelSafe(call, callbacks) ? 'reads' : askingKind(call);
    let group = groups.at(-1);
    if (!group || kind === null || kind !== group.kind || (kind === ASKING && group.calls.some(sharesPath(call)))) {
      group = { calls: [], writes: [], kind };
      groups.push(group);
    }
    group.calls.push(call);
    if (write) group.writes.push(write);
  }
  return groups;
}

const ASKING = 'may ask';

/** As most libraries have it. Another one only brings a question more. */
const USUAL_PLACES = { sources: ['src'], documents: ['specs', 'tokens'], assets: ['public'] };

/** Files by themselves that the designer may have a say in: side by side, one question serves them all. */
function askingKind({ name, input }: ToolUseBlock): string | null {
  const mayAsk = typeof input.path === 'string' && !isOpenToAgent(input.path, USUAL_PLACES);
  return name === 'fetch_image' || (mayAsk && ['write_file', 'patch_file'].includes(name)) ? ASKING : null;
}

const sharesPath = (call: ToolUseBlock) => (other: ToolUseBlock) => other.input.path === call.input.path;

function isParallelSafe({ name }: ToolUseBlock, { auditIds }: ToolCallbacks): boolean {
  return PARALLEL_SAFE_TOOLS.has(name) && !auditIds?.has(name);
}

/** Null for any other call, and for one that the tool itself has to answer. */
function writeTokenCall({ name, input }: ToolUseBlock): TokenWrite | null {
  const { layer, path, token } = input;
  if (name !== 'write_token' || !isFilled(layer) || !isFilled(path) || !isRecord(token)) return null;
  return { layer, path, token };
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';

async function runToolGroup({ calls }: CallGroup, surroundings: CallSurroundings): Promise<ToolResultBlock[]> {
  const done = await Promise.all(calls.map((call) => runToolCall(call, surroundings)));
  for (const { event } of done) surroundings.onEvent(event);
  return done.map(({ result }) => result);
}

async function runToolCall(call: ToolUseBlock, { callbacks, services, unreadable, now }: CallSurroundings) {
  const startedAt = now();
  let outcome: ToolOutcome;
  try {
    const broken = unreadable.get(call.id);
    if (broken) {
      throw new Error(
        `the arguments of this call were no valid JSON, so it was NOT executed. ${broken.fault}. Your text stands in the call, under ${UNREADABLE_TEXT}: mend it and send the call again.`,
      );
    }
    const { content, is_error } = await executeTool(call.name, call.input, callbacks, services);
    outcome = { content: await shrinkContentImages(content), is_error };
  } catch (failure) {
    outcome = { content: `Error: ${failureText(failure)}`, is_error: true };
  }
  return { result: resultOf(call, outcome), event: eventOf(call, outcome, now() - startedAt) };
}

async function runTokenWriteBatch(
  { calls, writes }: CallGroup,
  { callbacks, services, now, onEvent }: CallSurroundings,
): Promise<ToolResultBlock[]> {
  const startedAt = now();
  const outcomes = await writeTokenBatch(writes, { callbacks, services });
  const durationMs = now() - startedAt;
  return calls.map((call, index) => {
    const outcome = outcomes[index] as ToolOutcome;
    onEvent(eventOf(call, outcome, durationMs));
    return resultOf(call, outcome);
  });
}

function resultOf({ id }: ToolUseBlock, { content, is_error }: ToolOutcome): ToolResultBlock {
  return { type: 'tool_result', tool_use_id: id, content, ...(is_error !== undefined && { is_error }) };
}

function eventOf(
  { id, name, input }: ToolUseBlock,
  { content, is_error }: ToolOutcome,
  durationMs: number,
): ToolResultEvent {
  const images = imagesOf(content);
  return {
    type: 'tool_result',
    id,
    name,
    result: textOf(content),
    is_error: is_error === true,
    durationMs,
    input,
    ...(images.length > 0 && { images }),
  };
}

function textOf(content: ToolContent): string {
  if (typeof content === 'string') return content;
  return content.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join('\n');
}

function imagesOf(content: ToolContent): { media_type: string; data: string }[] {
  if (typeof content === 'string') return [];
  return content.flatMap((block) =>
    block.type === 'image' ? [{ media_type: block.source.media_type, data: block.source.data }] : [],
  );
}
