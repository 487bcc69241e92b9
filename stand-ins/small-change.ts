/** A model for whoever builds the studio: whatever it is asked for, it makes one small change of a component. */
import type { ModelMessage, ToolResultBlock } from '../common/agent/model-messages.ts';
import type { ModelRequest, ScriptedAnswer } from './model-provider.ts';

/** Plain to see on the canvas. Asked again, the model takes it back. */
const CHANGE = '  letter-spacing: 0.08em;\n';
const IN_PEACE = { pace: 120 };

/**
 * Keeps nothing between requests: the step to take is read from the end of the conversation, by
 * the call that the last tool result answers. One question thus runs through list_components,
 * read_component and patch_component to a closing text, with one call an answer.
 */
export function smallChange({ body }: Pick<ModelRequest, 'body'>): ScriptedAnswer {
  const tools = (body.tools ?? []) as { name: string }[];
  if (!tools.some(({ name }) => name === 'patch_component')) {
    return { text: 'This is the stand-in for a model. All that it can do is change a component.' };
  }
  const messages = body.messages as ModelMessage[];
  const last = resultsIn(messages.at(-1)).at(-1);
  // A result carries only the id of its call, so the name and the input are looked up in the
  // message before it.
  const call = last && callsIn(messages.at(-2)).find(({ id }) => id === last.tool_use_id);
  const answer = last ? textOf(last.content) : '';
  // Must come before the switch, which would parse the words of a failure as a list of names.
  if (last?.is_error) return { text: `That did not work:\n\n${answer}` };
  switch (call?.name) {
    case undefined:
      return { ...IN_PEACE, text: 'I look for a component to change.', calls: [{ name: 'list_components' }] };
    case 'list_components': {
      const name = choose(JSON.parse(answer), messages);
      return name
        ? { ...IN_PEACE, calls: [{ name: 'read_component', input: { name } }] }
        : { text: 'There is no component yet, and the stand-in for a model can only change one.' };
    }
    case 'read_component':
      return change(String(call.input.name), answer);
    default:
      return {
        ...IN_PEACE,
        text: `The letters of **${call?.input.name}** are spaced differently now. This was the stand-in for a model: it makes this one change, whatever it is asked for.`,
      };
  }
}

function change(name: string, files: string): ScriptedAnswer {
  const rule = files.match(/^\.[\w-]+ \{\n/m)?.[0];
  if (!rule) return { text: `${name} has no style rule that the stand-in for a model could change.` };
  // The file itself tells whether the change is made. Between `.card {` and `top: 0;` the new line
  // is put in, and once it is found there it is cut out again.
  const operation = files.includes(CHANGE) ? { search: CHANGE, replace: '' } : { search: rule, replace: rule + CHANGE };
  const input = { name, patches: [{ file: 'css', operations: [operation] }] };
  return { ...IN_PEACE, text: `I change the letters of ${name}.`, calls: [{ name: 'patch_component', input }] };
}

/** The component that was spoken of last, else the first. */
function choose(names: string[], messages: ModelMessage[]): string | undefined {
  for (const { role, content } of messages.toReversed()) {
    // Tool results come in user messages too. They are passed over, or a list of all components
    // would count as speaking of them.
    const said = role === 'user' && resultsIn({ role, content }).length === 0 ? textOf(content) : '';
    // Whole words in either case: "card" finds Card, "cards" does not. When one message names two,
    // the order of `names` decides.
    const named = names.find((name) => new RegExp(`\\b${name}\\b`, 'i').test(said));
    if (named) return named;
  }
  // Undefined for an empty list, which the caller answers with a text.
  return names[0];
}

const resultsIn = (message?: ModelMessage) => blocksOf(message).filter((block) => block.type === 'tool_result');
const callsIn = (message?: ModelMessage) => blocksOf(message).filter((block) => block.type === 'tool_use');

function blocksOf(message?: ModelMessage) {
  return typeof message?.content === 'object' ? message.content : [];
}

function textOf(content: ModelMessage['content'] | ToolResultBlock['content']): string {
  if (typeof content === 'string') return content;
  return content.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join('\n');
}
