/*
 * Connects the agent streams contract to the model: a started stream gets the window to report to,
 * and a request to abort is answered with ok whatever the abort returns.
 */
import { agentStreams } from '../common/contract/agent-streams.ts';
import { abortAgentStream, startAgentStream } from '../lib/model/model-stream.ts';
import { type Desktop, serve } from './serve.ts';
import { mayStopAgent } from './stop-question.ts';

export const registerAgentProxyHandlers = (desktop: Desktop) =>
  serve(agentStreams, {
    startAgentStream: (question) => startAgentStream(question, desktop.window),
    abortAgentStream: ({ streamId }) => {
      abortAgentStream(streamId);
      return { ok: true };
    },
    mayStopAgent: () => mayStopAgent(desktop),
  });
