import { agentStreams } from '../common/contract/agent-streams.ts';
import { abortAgentStream, startAgentStream } from '../lib/model/model-stream.ts';
import { type Desktop, serve } from './serve.ts';

export const registerAgentProxyHandlers = ({ window }: Desktop) =>
  serve(agentStreams, {
    startAgentStream: (question) => startAgentStream(question, window),
    abortAgentStream: ({ streamId }) => {
      abortAgentStream(streamId);
      return { ok: true };
    },
  });
