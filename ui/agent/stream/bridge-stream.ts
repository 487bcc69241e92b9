import type { AgentStreamFrame } from '../../../common/agent/agent-stream.ts';
import { jsonRecord } from '../../../common/text/json-text.ts';
import { abortAgentStream, onAgentFrame, startAgentStream } from '../../bridge/agent-streams.ts';
import { AnswerBody } from './answer-body.ts';
import { type ModelQuestion, questionBody } from './model-question.ts';
import { abortFailure, failureOf } from './stream-failures.ts';

let streams = 0;

/** Asks the model through the services. Settles with the first words of the answer, or with its failure. */
export function openBridgeStream(question: ModelQuestion): Promise<Response> {
  const { signal } = question;
  if (signal?.aborted) return Promise.reject(abortFailure());
  streams += 1;
  const streamId = `stream-${Date.now()}-${streams}`;

  return new Promise((resolve, reject) => {
    const stop = () => {
      leave();
      abortAgentStream(streamId).catch(() => {});
    };
    const body = new AnswerBody(stop);
    // Made once: a body that is being read can't be put into another.
    const response = new Response(body.stream, { status: 200, headers: { 'content-type': 'text/event-stream' } });
    const fail = (failure: Error) => {
      leave();
      body.fail(failure);
      reject(failure);
    };
    const abort = () => {
      stop();
      fail(abortFailure());
    };
    const leave = () => {
      signal?.removeEventListener('abort', abort);
      unsubscribe();
    };

    // Before the question is asked, so that no word is missed.
    const unsubscribe = onAgentFrame(streamId, (item) => {
      const frame = frameOf(item);
      if (frame.type === 'chunk' && frame.data) {
        body.add(frame.data);
        resolve(response);
      } else if (frame.type === 'error') {
        fail(failureOf(frame));
      } else if (frame.type === 'done') {
        leave();
        body.end();
        resolve(response);
      }
    });
    signal?.addEventListener('abort', abort);
    startAgentStream({ ...questionBody(question), streamId }).catch((failure) => {
      // What fails after the first words is told by a frame.
      if (body.isEmpty) fail(failure);
    });
  });
}

/** A shell may hand on the text that it received. */
function frameOf(item: AgentStreamFrame | string): AgentStreamFrame {
  if (typeof item !== 'string') return item;
  return (jsonRecord(item) as AgentStreamFrame | null) ?? { type: 'chunk', data: item };
}
