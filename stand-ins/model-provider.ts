import { setTimeout as wait } from 'node:timers/promises';
import { CLAUDE_MODEL } from '../common/account/settings.ts';
import { answerBody, answerEvents, type ModelAnswer, type ModelForm } from './model-answers.ts';
import { type Answer, type ReceivedRequest, StandInServer } from './stand-in-server.ts';
import { type Habits, refusalOf, signatureFor } from './strict-forms.ts';

export interface ScriptedAnswer extends ModelAnswer {
  /** Milliseconds before every event. */
  pace?: number;
  /** Sends that many bytes at a time, whatever they belong to. */
  bytesAtOnce?: number;
  /**
   * What comes in place of the end: nothing at all, a break of the connection, silence, only what keeps a connection open,
   * or an error that the provider reports.
   */
  breaks?: 'end' | 'reset' | 'silence' | 'comments' | { error: string };
}

/** What answers a question: an answer, or a refusal with a status. */
export type Turn = ScriptedAnswer | (Answer & { status: number });

export interface ModelRequest extends ReceivedRequest {
  body: Record<string, unknown>;
}

/** An AI model provider that says what it is told to, in the form in which it is asked. */
export class ModelProvider extends StandInServer {
  /** The answers to come, first one first. */
  readonly script: Turn[] = [];
  /** What the model says when the script is at its end. */
  otherwise: (question: ModelRequest) => Turn = () => ({
    text: 'This is the stand-in for a model. Its script is at its end.',
  });

  /** What else it refuses than everybody does. */
  habits: Habits = {};
  #sent = '';

  /** Knows one key, or takes any without one. */
  constructor(key?: string) {
    super();
    const known =
      (answer: (request: ReceivedRequest, form: string) => Answer) =>
      (request: ReceivedRequest, [form = '']: string[]) =>
        key === undefined || key === keyOf(request) ? answer(request, form) : UNKNOWN_KEY;
    this.on(
      'GET',
      /\/models$/,
      known(() => ({ body: { data: MODELS.map((id) => ({ type: 'model', id })), has_more: false } })),
    );
    this.on(
      'POST',
      /\/(messages|chat\/completions|responses)$/,
      known((request, form) => this.#answer(request as ModelRequest, form as ModelForm)),
    );
  }

  /** All that was asked of the model. */
  get questions(): ModelRequest[] {
    return this.received.filter(({ method }) => method === 'POST') as ModelRequest[];
  }

  #answer(question: ModelRequest, form: ModelForm): Answer {
    const turn = this.script[0] ?? this.otherwise(question);
    const refusal = 'status' in turn ? null : refusalOf(form, question.body, this.habits, this.#sent);
    // What it would have said it says to the next question.
    if (refusal) {
      const { status, message } = refusal;
      return { status, body: { error: { type: 'invalid_request_error', message } } };
    }
    if (turn === this.script[0]) this.script.shift();
    if ('status' in turn) return turn;
    const answer = { signature: signatureFor(question.body), ...turn };
    this.#sent += JSON.stringify(answer);
    if (!question.body.stream) return { body: answerBody(form, answer) };
    return {
      headers: { 'content-type': 'text/event-stream' },
      body: inPieces(eventTexts(form, answer), turn.bytesAtOnce),
    };
  }
}

export function modelProvider(key = 'sk-stand-in'): ModelProvider {
  return new ModelProvider(key);
}

const MODELS = [CLAUDE_MODEL, 'claude-haiku-5-5'];

const UNKNOWN_KEY: Answer = {
  status: 401,
  body: { type: 'error', error: { type: 'authentication_error', message: 'invalid x-api-key' } },
};

function keyOf({ headers }: ReceivedRequest): string | undefined {
  return headers['x-api-key'] ?? headers.authorization?.replace(/^Bearer /, '');
}

async function* eventTexts(form: ModelForm, { pace = 0, breaks, ...answer }: ScriptedAnswer): AsyncGenerator<string> {
  const { words, end, failure } = answerEvents(form, answer);
  const last = typeof breaks === 'object' ? [failure(breaks.error)] : breaks ? [] : end;
  for (const event of [...words, ...last]) {
    if (pace > 0) await wait(pace);
    // The chat form names no types.
    const type = (event as { type?: string }).type;
    yield `${type ? `event: ${type}\n` : ''}data: ${JSON.stringify(event)}\n\n`;
  }
  if (breaks === 'reset') {
    // A reset overtakes what was sent just before it.
    await wait(50);
    throw new Error('The connection breaks here.');
  }
  if (breaks === 'silence') await new Promise(() => {});
  while (breaks === 'comments') {
    await wait(pace || 50);
    yield ': keep-alive\n\n';
  }
  if (form === 'chat/completions' && breaks !== 'end') yield 'data: [DONE]\n\n';
}

async function* inPieces(texts: AsyncIterable<string>, size = Number.POSITIVE_INFINITY): AsyncGenerator<Buffer> {
  for await (const text of texts) {
    const bytes = Buffer.from(text);
    for (let start = 0; start < bytes.length; start += size) yield bytes.subarray(start, start + size);
  }
}
