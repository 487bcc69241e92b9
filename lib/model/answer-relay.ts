import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import type { AgentStreamFrame } from '../../common/agent/agent-stream.ts';
import { type Refusal, refusalOf } from '../../common/agent/provider-errors.ts';
import { SESSION_ENDED } from '../../common/agent/session-ended.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { noteSession } from '../settings/refused-session.ts';
import type { StreamTranslator } from './anthropic-events.ts';
import { ForeignAnswer } from './foreign-answer.ts';
import { type HttpRequest, type JsonQuestion, postJson } from './provider-http.ts';
import { armIdleTimeout, armStallTimeout } from './stream-limits.ts';

const TOLD_CHARS = 200;

type Send = (frame: AgentStreamFrame) => void;

export interface RelayOptions {
  /** Closes the connection. */
  signal: AbortSignal;
  request?: HttpRequest;
  idleMs?: number;
  stallMs?: number;
}

export interface AnsweredQuestion extends JsonQuestion {
  body: object;
  /** The session that pays for the answer, in place of a key. */
  session?: string;
  /** The body of a refused question as the provider may take it; null when its words aren't why. */
  inOtherWords?(body: object, refusal: Refusal): object | null | Promise<object | null>;
  onTaken?(): void;
  /** For an answer that comes in another form than the interface reads. */
  translate?(write: (event: string) => void): StreamTranslator;
}

/** Settles once the provider has answered; its words follow as frames, up to one "done". */
export function relayAnswer(question: AnsweredQuestion, send: Send, options: RelayOptions): Promise<void> {
  const { signal, request, idleMs, stallMs } = options;
  return new Promise((resolve, reject) => {
    let hasEnded = false;
    const end = (error?: AgentStreamFrame) => {
      if (hasEnded) return;
      hasEnded = true;
      if (error) send(error);
      send({ type: 'done' });
    };
    const fail = (failure: NodeJS.ErrnoException) => {
      end({ type: 'error', error: proxyErrorMessage(failure), transient: true });
      reject(failure);
    };

    const sent = postJson(question, { signal, request });
    armIdleTimeout(sent, idleMs);
    armStallTimeout(sent, stallMs);
    sent.on('error', fail);
    sent.on('response', (response) => {
      response.on('error', fail);
      // Cuts nothing inside a character.
      response.setEncoding('utf8');
      const { statusCode } = response;
      const { session } = question;
      if (session && (statusCode === 200 || statusCode === 401)) noteSession(session, statusCode === 200);
      if (statusCode === 200) {
        question.onTaken?.();
        resolve();
        relay(response, question.translate, send, end);
      } else {
        refuse(response, async (told) => {
          const refusal = session && statusCode === 401 ? { ...told, error: SESSION_ENDED } : told;
          const body = await question.inOtherWords?.(question.body, refusal);
          if (body) return resolve(relayAnswer({ ...question, body }, send, options));
          end(refusal);
          reject(new Error(refusal.error));
        });
      }
    });
  });
}

function relay(
  response: IncomingMessage,
  translate: AnsweredQuestion['translate'],
  send: Send,
  end: (error?: Refusal) => void,
): void {
  const write = (data: string) => send({ type: 'chunk', data });
  const translator = translate?.(write);
  const foreign = new ForeignAnswer();
  response.on('data', (piece: string) => {
    foreign.read(piece);
    if (translator) translator.onData(piece);
    else write(piece);
  });
  response.on('end', () => {
    // Some servers answer a wrong address with status 200, and it would look as if the model had nothing to say.
    if (foreign.text) return end(refusalInPlaceOf(foreign.text, response.headers));
    translator?.onEnd();
    end();
  });
}

function refuse(response: IncomingMessage, tell: (refusal: Refusal) => void): void {
  const { statusCode, headers } = response;
  let body = '';
  response.on('data', (text: string) => {
    body += text;
  });
  response.on('end', () => tell(refusalOf(body, headers, statusCode)));
}

function refusalInPlaceOf(text: string, headers: IncomingHttpHeaders): Refusal {
  if (jsonRecord(text)?.error) return refusalOf(text, headers);
  // Only its beginning: the agent looks for the words of a passing trouble in it.
  const error = `API error: the provider sent no stream of events. Check its address in Settings. It sent: ${text.slice(0, TOLD_CHARS)}`;
  return { type: 'error', error, transient: false };
}

export function proxyErrorMessage({ message, code }: NodeJS.ErrnoException): string {
  return `Proxy error: ${message.trim() || code || 'connection failed'}`;
}
