/**
 * What the providers refuse in a question, as their references and their refusals say it. One thing that is wrong anywhere
 * in a conversation makes them refuse all that follows, so stand-ins that take everything hide the worst faults.
 */
import { createHash } from 'node:crypto';
import { imageTypeOf } from '../common/values/image-types.ts';
import type { ModelForm } from './model-answers.ts';

// biome-ignore lint/suspicious/noExplicitAny: whatever was sent
type Sent = any;

/**
 * Tells a complaint from an error that a misshapen body causes in the checks themselves. `faultIn`
 * passes on the first in its own words and marks the second as malformed.
 */
class Fault extends Error {}

function need(holds: unknown, complaint: string): void {
  if (!holds) throw new Fault(complaint);
}

/** Makers that want back with each call, unchanged, what they have sent along, and that know no other field or order. */
export type Maker = 'google' | 'deepseek' | 'openrouter' | 'mistral';

/** What a model can take at once. */
export interface Capacity {
  pictures?: number;
  /** The characters of a whole question. */
  window?: number;
  /** As `window`, for what the account may send in a minute. */
  perMinute?: number;
}

export interface Habits extends Capacity {
  maker?: Maker | undefined;
}

/** Null for a question that the provider would answer. `sent` is the JSON of all that it has answered. */
export function refusalOf(
  form: ModelForm,
  body: Sent,
  { maker, ...capacity }: Habits = {},
  sent = '',
): { status: number; message: string } | null {
  // Characters of the JSON, not tokens, so pictures count with the full length of their base64.
  const size = JSON.stringify(body).length;
  // A limit that is not given becomes the size itself, which is never larger than itself.
  const { window = size, perMinute = size } = capacity;
  // The account's limit goes first. With 1000 a minute and a window of 500, a question of 1200
  // gets 429 and one of 800 gets 400.
  if (size > perMinute) {
    const message = `Request too large for ${body.model} on tokens per min (TPM): Limit ${perMinute}, Requested ${size}.`;
    return { status: 429, message };
  }
  // In words that nobody has heard before.
  const message =
    size > window ? `${size} units don't go into a cache of ${window}` : faultIn(form, body, capacity, maker, sent);
  return message === null ? null : { status: 400, message };
}

function faultIn(
  form: ModelForm,
  body: Sent,
  { pictures }: Capacity,
  maker: Maker | undefined,
  sent: string,
): string | null {
  try {
    // Finds pictures at any depth, also within tool results. Text that merely quotes such JSON
    // doesn't count, because its quotation marks are escaped.
    const shown = JSON.stringify(body).match(/"type":"(?:image|image_url|input_image)"/g)?.length ?? 0;
    if (pictures === 0) need(shown === 0, 'unknown variant `image_url`, expected `text`');
    // Without a limit the count is compared with itself and passes.
    need(shown <= (pictures ?? shown), `At most ${pictures} image(s) may be provided in one prompt.`);
    need(body.model, 'model: Field required');
    // Some forms wrap a tool in `function`, others name it directly.
    const names = (body.tools ?? []).map((tool: Sent) => tool.function?.name ?? tool.name);
    for (const name of names) needName(name);
    need(new Set(names).size === names.length, 'tools: Tool names must be unique.');
    CHECKS[form](body, sent);
    // The makers' rules come on top of the form's and read `messages`, so a maker goes with a form
    // that has them.
    if (maker === 'mistral') needTurns(body.messages, sent);
    else if (maker) {
      for (const message of body.messages) if (message.role === 'assistant') MAKERS[maker](message, sent);
    }
    return null;
  } catch (fault) {
    if (fault instanceof Fault) return fault.message;
    // A missing field that is read into, or arguments that are no JSON, also end as a refusal
    // instead of failing the caller.
    return `Malformed: ${fault}`;
  }
}

const needName = (name: unknown) =>
  need(/^[\w-]{1,64}$/.test(String(name ?? '')), `name: String should match pattern '^[a-zA-Z0-9_-]{1,64}$': ${name}`);

function needImage(mediaType: string, data: string): void {
  const isKnown = /^image\/(?:png|jpeg|gif|webp)$/.test(mediaType);
  // The bytes must be what the label says: a PNG that is sent as image/jpeg is refused.
  need(isKnown && imageTypeOf(Buffer.from(data, 'base64')) === mediaType, 'Could not process image');
}

function needDataUrl(url: string): void {
  // "data:image/png;base64,iVBO" gives image/png and iVBO.
  const [, type = '', data = ''] = /^data:([^;]*);base64,(.*)$/s.exec(url) ?? [];
  needImage(type, data);
}

function needTurns(messages: Sent[], sent: string): void {
  const roles = messages.map(({ role }) => role);
  // Several tool messages may follow each other, but a user message may follow neither a tool's
  // nor another user's.
  need(!/(?:user|tool) user/.test(roles.join(' ')), `Expected last role to alternate, got ${roles}`);
  for (const { id } of messages.flatMap(({ tool_calls = [] }) => tool_calls)) {
    // Compared with its quotation marks, so part of a longer id is no match. An id that this
    // provider gave out is taken in whatever shape it has.
    const isOwn = sent.includes(JSON.stringify(id));
    need(isOwn || /^[a-zA-Z0-9]{9}$/.test(id), `Tool call id was ${id} but must be a-z, A-Z, 0-9, with a length of 9.`);
  }
}

/**
 * Run for each assistant message by itself. Mistral is left out because its rule spans messages
 * and lives in `needTurns`.
 */
const MAKERS: Record<Exclude<Maker, 'mistral'>, (message: Sent, sent: string) => void> = {
  google({ tool_calls: calls, reasoning_content, reasoning_details }, sent) {
    need(reasoning_content === undefined, 'Invalid JSON payload received. Unknown name "reasoning_content"');
    need(reasoning_details === undefined, 'Invalid JSON payload received. Unknown name "reasoning_details"');
    if (!calls) return;
    // Of calls that are made at once only the first is signed.
    const signature = calls[0].extra_content?.google?.thought_signature;
    need(signature, 'Function call is missing a thought_signature in functionCall parts.');
    // It has to come back exactly as it was answered, so `sent` must hold it as one whole JSON
    // string, not in pieces.
    need(sent.includes(JSON.stringify(signature)), 'Corrupted thought signature.');
  },
  deepseek({ tool_calls: calls, reasoning_content: thoughts }, sent) {
    need(!calls?.some((call: Sent) => 'extra_content' in call), 'unknown field `extra_content`');
    const isBack = typeof thoughts === 'string' && sent.includes(JSON.stringify(thoughts));
    // Thoughts are demanded only next to calls. A plain answer may come back without them.
    need(!calls || isBack, 'The `reasoning_content` in the thinking mode must be passed back to the API.');
  },
  openrouter({ tool_calls: calls, reasoning_details: details }) {
    // One detail must carry the id of the first call. What else it holds is not compared.
    const isSigned = details?.some(({ id }: Sent) => id === calls?.[0].id);
    need(!calls || isSigned, 'Function call is missing a thought_signature in functionCall parts.');
  },
};

const CHECKS: Record<ModelForm, (body: Sent, sent: string) => void> = {
  messages({ messages, system, max_tokens, ...body }, sent) {
    need(max_tokens > 0, 'max_tokens: Field required');
    need(messages?.length > 0 && messages[0].role === 'user', 'messages: first message must use the "user" role');
    need(system === undefined || system.length > 0, 'system: text content blocks must be non-empty');
    const seen = new Set<string>();
    // The calls of the message before, which this one has to answer. `seen` spans the whole
    // conversation instead.
    let open: string[] = [];
    for (const [at, { role, content }] of messages.entries()) {
      const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content;
      for (const { type, signature } of blocks) {
        // Nothing is stored for this: the signature is computed again from all that stands before
        // the message. A changed system text, tool or earlier message therefore spoils every later
        // thought.
        const isBound = type !== 'thinking' || signature === signatureFor({ ...body, system, messages }, at);
        need(isBound, 'Invalid `signature` in `thinking` block. The block is bound to a different conversation.');
      }
      need(blocks.length > 0, 'messages: all messages must have non-empty content');
      const results = blocks.filter((block: Sent) => block.type === 'tool_result');
      const answered = results.map((block: Sent) => block.tool_use_id);
      need(
        open.every((id) => answered.includes(id)),
        `\`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${open}`,
      );
      // After calls a and b, results for a and b pass in either order. A second one for a, or one
      // for c, is refused.
      need(
        answered.every((id: string) => open.includes(id)) && new Set(answered).size === answered.length,
        `unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${answered}`,
      );
      // What lies within a result is held to the same rules as the message's own blocks, pictures
      // included.
      for (const block of [...blocks, ...results.flatMap((result: Sent) => needResult(result))]) needBlock(block);
      const calls = blocks.filter((block: Sent) => block.type === 'tool_use');
      need(calls.length === 0 || role === 'assistant', '`tool_use` blocks can only be in `assistant` messages');
      open = calls.map((block: Sent) => block.id);
      for (const id of open) {
        need(
          /^[\w-]+$/.test(id) || sent.includes(JSON.stringify(id)),
          `tool_use.id: String should match pattern '^[a-zA-Z0-9_-]+$': ${id}`,
        );
        need(!seen.has(id), '`tool_use` ids must be unique');
        seen.add(id);
      }
    }
  },

  'chat/completions'({ messages }) {
    need(messages?.length > 0, "'messages' is too short");
    const seen = new Set<string>();
    // Calls still without an answer. Each tool message takes one away, in any order, so answering
    // the same call twice fails too.
    let open: string[] = [];
    for (const { role, content, tool_calls: calls, tool_call_id: answered } of messages) {
      if (role === 'tool') {
        need(open.includes(answered), "messages with role 'tool' must be a response to a preceding message");
        need(typeof content === 'string', 'tool message without a text');
        open = open.filter((id) => id !== answered);
        continue;
      }
      // Reached by all but tool messages: nothing may come between calls and their answers.
      need(open.length === 0, `tool_call_ids did not have response messages: ${open}`);
      need(content?.length > 0 || calls?.length > 0, `${role}: either 'content' or 'tool_calls' must be given`);
      for (const part of Array.isArray(content) ? content : []) if (part.image_url) needDataUrl(part.image_url.url);
      for (const { id, function: called } of calls ?? []) {
        need(id && !seen.has(id), `tool call ids must be unique: ${id}`);
        seen.add(id);
        needName(called.name);
        needRecord(called.arguments);
        open.push(id);
      }
    }
    // The loop looks for open calls only when another message follows, so those at the end are
    // caught here.
    need(open.length === 0, `tool_call_ids did not have response messages: ${open}`);
  },

  responses({ input }, sent) {
    need(input?.length > 0, "'input' is empty");
    const ids = (type: string) => input.flatMap((item: Sent) => (item.type === type ? [item.call_id] : []));
    const [called, answered] = [ids('function_call'), ids('function_call_output')];
    need(new Set(called).size === called.length, 'Duplicate call_id');
    need(
      called.every((id: string) => /^[\w-]{1,64}$/.test(id) || sent.includes(JSON.stringify(id))),
      `Invalid call_id: ${called}`,
    );
    // Sorted, since outputs may come in another order than the calls. An output without a call, or
    // a second one, makes the lists differ as well.
    need([...called].sort().join() === [...answered].sort().join(), 'No tool output found for function call');
    for (const item of input) {
      if (item.type === 'message') need(item.content.length > 0, 'message without content');
      for (const part of item.content ?? []) if (part.type === 'input_image') needDataUrl(part.image_url);
      if (item.type !== 'function_call') continue;
      needName(item.name);
      needRecord(item.arguments);
    }
  },
};

/** A thought counts only behind the very conversation in which it was had. */
export function signatureFor({ model, system, tools, messages = [] }: Sent, at = messages.length): string {
  // The message at `at` is left out. A signature made after three messages thus equals the one
  // computed later for the answer at index 3.
  const before = JSON.stringify([model, system, tools, messages.slice(0, at)], (name, value) => {
    // A bare text and a list with that one text block mean the same, so either way of writing
    // gives one signature.
    if (name === 'content' && typeof value === 'string') return [{ type: 'text', text: value }];
    // Cache marks may move from request to request without spoiling a signature.
    return name === 'cache_control' ? undefined : value;
  });
  return createHash('sha256').update(before).digest('base64');
}

function needResult({ content, is_error }: Sent): Sent[] {
  need(!is_error || content?.length > 0, 'content cannot be empty if `is_error` is true');
  // A plain text has no blocks to look into.
  return Array.isArray(content) ? content : [];
}

function needBlock({ type, text, source, name, input }: Sent): void {
  // Spaces and line breaks alone are refused like no text at all.
  if (type === 'text') need(text?.trim(), 'messages: text content blocks must contain non-whitespace text');
  if (type === 'image') needImage(source.media_type, source.data);
  if (type !== 'tool_use') return;
  needName(name);
  need(
    input && typeof input === 'object' && !Array.isArray(input),
    'tool_use.input: Input should be a valid dictionary',
  );
}

function needRecord(json: string): void {
  const value = JSON.parse(json);
  // Null and lists are objects to `typeof` as well, so each is ruled out by itself.
  need(value && typeof value === 'object' && !Array.isArray(value), 'arguments must be a JSON object');
}
