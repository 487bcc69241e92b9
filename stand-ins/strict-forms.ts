/**
 * What the providers refuse in a question, as their references and their refusals say it. One thing that is wrong anywhere
 * in a conversation makes them refuse all that follows, so stand-ins that take everything hide the worst faults.
 */
import { imageTypeOf } from '../common/values/image-types.ts';
import type { ModelForm } from './model-answers.ts';

// biome-ignore lint/suspicious/noExplicitAny: whatever was sent
type Sent = any;

class Fault extends Error {}

function need(holds: unknown, complaint: string): void {
  if (!holds) throw new Fault(complaint);
}

/** Makers that want back with each call, unchanged, what they have sent along, and that know no other field. */
export type Maker = 'google' | 'deepseek' | 'openrouter';

/** Null for a question that the provider would answer. `sent` is the JSON of all that it has answered. */
export function faultIn(form: ModelForm, body: Sent, maker?: Maker, sent = ''): string | null {
  try {
    need(body.model, 'model: Field required');
    const names = (body.tools ?? []).map((tool: Sent) => tool.function?.name ?? tool.name);
    for (const name of names) needName(name);
    need(new Set(names).size === names.length, 'tools: Tool names must be unique.');
    CHECKS[form](body);
    if (maker) for (const message of body.messages) if (message.role === 'assistant') MAKERS[maker](message, sent);
    return null;
  } catch (fault) {
    if (fault instanceof Fault) return fault.message;
    return `Malformed: ${fault}`;
  }
}

const needName = (name: unknown) =>
  need(/^[\w-]{1,64}$/.test(String(name ?? '')), `name: String should match pattern '^[a-zA-Z0-9_-]{1,64}$': ${name}`);

function needImage(mediaType: string, data: string): void {
  const isKnown = /^image\/(?:png|jpeg|gif|webp)$/.test(mediaType);
  need(isKnown && imageTypeOf(Buffer.from(data, 'base64')) === mediaType, 'Could not process image');
}

function needDataUrl(url: string): void {
  const [, type = '', data = ''] = /^data:([^;]*);base64,(.*)$/s.exec(url) ?? [];
  needImage(type, data);
}

const MAKERS: Record<Maker, (message: Sent, sent: string) => void> = {
  google({ tool_calls: calls, reasoning_content, reasoning_details }, sent) {
    need(reasoning_content === undefined, 'Invalid JSON payload received. Unknown name "reasoning_content"');
    need(reasoning_details === undefined, 'Invalid JSON payload received. Unknown name "reasoning_details"');
    if (!calls) return;
    // Of calls that are made at once only the first is signed.
    const signature = calls[0].extra_content?.google?.thought_signature;
    need(signature, 'Function call is missing a thought_signature in functionCall parts.');
    need(sent.includes(JSON.stringify(signature)), 'Corrupted thought signature.');
  },
  deepseek({ tool_calls: calls, reasoning_content: thoughts }, sent) {
    need(!calls?.some((call: Sent) => 'extra_content' in call), 'unknown field `extra_content`');
    const isBack = typeof thoughts === 'string' && sent.includes(JSON.stringify(thoughts));
    need(!calls || isBack, 'The `reasoning_content` in the thinking mode must be passed back to the API.');
  },
  openrouter({ tool_calls: calls, reasoning_details: details }) {
    const isSigned = details?.some(({ id }: Sent) => id === calls?.[0].id);
    need(!calls || isSigned, 'Function call is missing a thought_signature in functionCall parts.');
  },
};

const CHECKS: Record<ModelForm, (body: Sent) => void> = {
  messages({ messages, system, max_tokens }) {
    need(max_tokens > 0, 'max_tokens: Field required');
    need(messages?.length > 0 && messages[0].role === 'user', 'messages: first message must use the "user" role');
    need(system === undefined || system.length > 0, 'system: text content blocks must be non-empty');
    const seen = new Set<string>();
    let open: string[] = [];
    for (const { role, content } of messages) {
      const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content;
      need(blocks.length > 0, 'messages: all messages must have non-empty content');
      const results = blocks.filter((block: Sent) => block.type === 'tool_result');
      const answered = results.map((block: Sent) => block.tool_use_id);
      need(
        open.every((id) => answered.includes(id)),
        `\`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${open}`,
      );
      need(
        answered.every((id: string) => open.includes(id)) && new Set(answered).size === answered.length,
        `unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${answered}`,
      );
      for (const block of [...blocks, ...results.flatMap((result: Sent) => needResult(result))]) needBlock(block);
      const calls = blocks.filter((block: Sent) => block.type === 'tool_use');
      need(calls.length === 0 || role === 'assistant', '`tool_use` blocks can only be in `assistant` messages');
      open = calls.map((block: Sent) => block.id);
      for (const id of open) {
        need(/^[\w-]+$/.test(id), `tool_use.id: String should match pattern '^[a-zA-Z0-9_-]+$': ${id}`);
        need(!seen.has(id), '`tool_use` ids must be unique');
        seen.add(id);
      }
    }
  },

  'chat/completions'({ messages }) {
    need(messages?.length > 0, "'messages' is too short");
    const seen = new Set<string>();
    let open: string[] = [];
    for (const { role, content, tool_calls: calls, tool_call_id: answered } of messages) {
      if (role === 'tool') {
        need(open.includes(answered), "messages with role 'tool' must be a response to a preceding message");
        need(typeof content === 'string', 'tool message without a text');
        open = open.filter((id) => id !== answered);
        continue;
      }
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
    need(open.length === 0, `tool_call_ids did not have response messages: ${open}`);
  },

  responses({ input }) {
    need(input?.length > 0, "'input' is empty");
    const ids = (type: string) => input.flatMap((item: Sent) => (item.type === type ? [item.call_id] : []));
    const [called, answered] = [ids('function_call'), ids('function_call_output')];
    need(new Set(called).size === called.length, 'Duplicate call_id');
    need(
      called.every((id: string) => /^[\w-]{1,64}$/.test(id)),
      `Invalid call_id: ${called}`,
    );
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

function needResult({ content, is_error }: Sent): Sent[] {
  need(!is_error || content?.length > 0, 'content cannot be empty if `is_error` is true');
  return Array.isArray(content) ? content : [];
}

function needBlock({ type, text, source, name, input }: Sent): void {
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
  need(value && typeof value === 'object' && !Array.isArray(value), 'arguments must be a JSON object');
}
