/** How the three kinds of provider put the same answer into words. */

/** One answer of the model. */
export interface ModelAnswer {
  /** A list arrives piece by piece. */
  text?: string | readonly string[];
  /** What it has thought before that, which Anthropic's models sign. */
  thought?: string;
  /**
   * Goes out only in the messages form, and only together with a thought.
   */
  signature?: string;
  /** Why the model refuses, in its own words. */
  refusal?: string;
  /**
   * A call without an id gets one from its position, "call_1" for the first. The json text wins
   * over the input and isn't checked, so it can also be something that doesn't parse.
   */
  calls?: readonly {
    id?: string;
    name: string;
    input?: unknown;
    /** In place of the input, as it is sent. */
    json?: string;
  }[];
  /** What a maker sends along in the chat form, piece by piece, beside the message and beside its calls. */
  along?: { message?: readonly object[]; calls?: readonly object[] };
  /**
   * Without it the model stops for its calls, or because it is done. "refusal" is the provider's filter. Words that are
   * none of Anthropic's are sent as they stand.
   */
  stop?: string;
  /** In tokens; what was read from the cache counts as input too. */
  usage?: { input: number; output: number; cached?: number };
}

/**
 * Split in two so that a sender can play the words and then choose between the regular end and a
 * failure, or stop there.
 */
export interface AnswerEvents {
  /** Up to the last word. */
  words: unknown[];
  /**
   * Closes the answer with the token counts and, where the form reports one, the reason for
   * stopping.
   */
  end: unknown[];
  /** In place of the end. */
  failure(message: string): unknown;
}

/**
 * The model provider's route captures these same strings from the end of a request path, so a
 * further form needs a place in that pattern and in EVENTS.
 */
export type ModelForm = 'messages' | 'chat/completions' | 'responses';

/**
 * An answer with its defaults filled in, so that the three forms needn't repeat them. Thought and
 * signature may still be missing.
 */
interface WholeAnswer extends Pick<ModelAnswer, 'thought' | 'signature'> {
  pieces: readonly string[];
  refusal: string | undefined;
  calls: { id: string; name: string; json: string }[];
  along: ModelAnswer['along'];
  stop: string;
  usage: { input: number; output: number; cached: number };
}

export function answerEvents(form: ModelForm, answer: ModelAnswer): AnswerEvents {
  return EVENTS[form](whole(answer));
}

/** For a question that doesn't ask for a stream. */
export function answerBody(form: ModelForm, answer: ModelAnswer): unknown {
  // Joins the pieces, since without a stream the text arrives in one go.
  const { pieces, stop } = whole(answer);
  const text = pieces.join('');
  return form === 'messages'
    ? { type: 'message', role: 'assistant', content: [{ type: 'text', text }], stop_reason: stop }
    : { choices: [{ index: 0, message: { role: 'assistant', content: text }, finish_reason: 'stop' }] };
}

/**
 * Brings the loose script form into one shape. A single string becomes one piece, and no text at
 * all becomes an empty list, which the forms take as having no text part. Without a stop, one call
 * or more gives "tool_use" and none gives "end_turn". Usage is merged field by field: input 10 and
 * output 5 keep the default of 0 cached.
 */
function whole({ text = [], refusal, calls = [], along, stop, usage, ...thinking }: ModelAnswer): WholeAnswer {
  return {
    ...thinking,
    along,
    refusal,
    pieces: typeof text === 'string' ? [text] : text,
    calls: calls.map(({ id, name, input, json }, index) => ({
      id: id ?? `call_${index + 1}`,
      name,
      json: json ?? JSON.stringify(input ?? {}),
    })),
    stop: stop ?? (calls.length > 0 ? 'tool_use' : 'end_turn'),
    usage: { input: 1200, output: 50, cached: 0, ...usage },
  };
}

/** Providers cut a call's input anywhere. */
const halves = (json: string) => [json.slice(0, json.length / 2), json.slice(json.length / 2)];

/**
 * Leads from Anthropic's stop reasons, which scripts use, to the chat form's.
 */
const CHAT_STOPS: Record<string, string> = {
  end_turn: 'stop',
  tool_use: 'tool_calls',
  max_tokens: 'length',
  refusal: 'content_filter',
};
/**
 * Null marks a regular end, which this form reports as completed. A string becomes the reason why
 * the answer is incomplete.
 */
const RESPONSES_STOPS: Record<string, string | null> = {
  end_turn: null,
  tool_use: null,
  max_tokens: 'max_output_tokens',
  refusal: 'content_filter',
};

/**
 * Each entry turns the same whole answer into the events of one wire form. None of them keeps
 * state between answers.
 */
const EVENTS: Record<ModelForm, (answer: WholeAnswer) => AnswerEvents> = {
  messages: ({ thought, signature, pieces, refusal, calls, stop, usage }) => {
    // A refusal text outweighs any stop that the script sets, and its words travel in the stop
    // details instead of a content block.
    const delta = refusal
      ? { stop_reason: 'refusal', stop_details: { type: 'refusal', category: null, explanation: refusal } }
      : { stop_reason: stop, stop_details: null };
    // This form counts cached tokens apart from the input, while a script's input includes them.
    // An input of 1200 with 1000 cached goes out as 200 and 1000.
    const counts = {
      input_tokens: usage.input - usage.cached,
      cache_creation_input_tokens: 0,
      cache_read_input_tokens: usage.cached,
    };
    // Pairs each content block's opening with its deltas, in the order thinking, text, calls.
    // Parts that are absent leave no entry, because the position here becomes the block's index
    // below: thought, text and one call get 0, 1 and 2, while a call alone gets 0.
    const blocks: [begun: object, deltas: object[]][] = [
      ...(thought === undefined
        ? []
        : [
            [
              { type: 'thinking', thinking: '', signature: '' },
              [
                { type: 'thinking_delta', thinking: thought },
                { type: 'signature_delta', signature },
              ],
            ] as [object, object[]],
          ]),
      ...(pieces.length > 0
        ? [[{ type: 'text', text: '' }, pieces.map((text) => ({ type: 'text_delta', text }))] as [object, object[]]]
        : []),
      ...calls.map(({ id, name, json }): [object, object[]] => [
        { type: 'tool_use', id, name, input: {} },
        halves(json).map((partial_json) => ({ type: 'input_json_delta', partial_json })),
      ]),
    ];
    return {
      words: [
        { type: 'message_start', message: { role: 'assistant', content: [], usage: { ...counts, output_tokens: 1 } } },
        { type: 'ping' },
        ...blocks.flatMap(([content_block, deltas], index) => [
          { type: 'content_block_start', index, content_block },
          ...deltas.map((delta) => ({ type: 'content_block_delta', index, delta })),
          { type: 'content_block_stop', index },
        ]),
      ],
      end: [{ type: 'message_delta', delta, usage: { output_tokens: usage.output } }, { type: 'message_stop' }],
      failure: (message) => ({ type: 'error', error: { type: 'overloaded_error', message } }),
    };
  },

  'chat/completions': ({ pieces, refusal, calls, along, stop, usage }) => {
    // The finish reason stays null in every chunk until the one that ends the choice.
    const chunk = (delta: object, finish_reason: string | null = null) => ({
      object: 'chat.completion.chunk',
      choices: [{ index: 0, delta, finish_reason }],
    });
    // "max_tokens" turns into "length", while a word missing from the table goes out unchanged.
    const reason = CHAT_STOPS[stop] ?? stop;
    // The role comes first, in a chunk of its own. A call opens with its id, name and empty
    // arguments; the two halves that follow bear only its index, by which a client has to join
    // them. Fields from along are spread last into the opening, so they can add to it or override
    // it. The token counts come at the very end, in a chunk without choices.
    return {
      words: [
        chunk({ role: 'assistant', content: '' }),
        ...(along?.message ?? []).map((fields) => chunk(fields)),
        ...pieces.map((content) => chunk({ content })),
        ...(refusal ? [chunk({ refusal })] : []),
        ...calls.flatMap(({ id, name, json }, index) => [
          chunk({
            tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' }, ...along?.calls?.[index] }],
          }),
          ...halves(json).map((part) => chunk({ tool_calls: [{ index, function: { arguments: part } }] })),
        ]),
      ],
      end: [
        chunk({}, reason),
        {
          choices: [],
          usage: {
            prompt_tokens: usage.input,
            completion_tokens: usage.output,
            prompt_tokens_details: { cached_tokens: usage.cached },
          },
        },
      ],
      failure: (message) => ({ error: { message, type: 'server_error' } }),
    };
  },

  responses: ({ pieces, refusal, calls, stop, usage }) => {
    // Frames the deltas of one output item. The same object opens and closes it, so the full text
    // or arguments are found only in the deltas between.
    const item = (index: number, item: object, deltas: object[]) => [
      { type: 'response.output_item.added', output_index: index, item },
      ...deltas,
      { type: 'response.output_item.done', output_index: index, item },
    ];
    // Text takes output index 0 and moves the calls up by one: two calls get 1 and 2 beside text,
    // but 0 and 1 without it.
    const hasText = pieces.length > 0;
    // Asks whether the key exists instead of falling back on null, because null is a meaningful
    // entry here. With a plain fallback, "end_turn" would count as a reason and mark a finished
    // answer as incomplete.
    const cut = stop in RESPONSES_STOPS ? RESPONSES_STOPS[stop] : stop;
    // Input tokens include the cached ones here, unlike in the messages form. The incomplete
    // details appear only when there is a reason for them.
    const response = {
      usage: {
        input_tokens: usage.input,
        output_tokens: usage.output,
        input_tokens_details: { cached_tokens: usage.cached },
      },
      ...(cut && { incomplete_details: { reason: cut } }),
    };
    return {
      words: [
        { type: 'response.created', response: {} },
        ...(hasText
          ? item(
              0,
              { type: 'message', id: 'msg_1' },
              pieces.map((delta) => ({ type: 'response.output_text.delta', item_id: 'msg_1', delta })),
            )
          : []),
        ...(refusal
          ? item(0, { type: 'message', id: 'msg_0' }, [{ type: 'response.refusal.delta', delta: refusal }])
          : []),
        ...calls.flatMap(({ id, name, json }, index) =>
          item(
            index + Number(hasText),
            { type: 'function_call', id: `fc_${index}`, call_id: id, name, arguments: '' },
            halves(json).map((delta) => ({
              type: 'response.function_call_arguments.delta',
              item_id: `fc_${index}`,
              delta,
            })),
          ),
        ),
      ],
      end: [{ type: cut ? 'response.incomplete' : 'response.completed', response }],
      // A failure is an event of its own type here, with the error inside the response object.
      failure: (message) => ({ type: 'response.failed', response: { error: { code: 'server_error', message } } }),
    };
  },
};
