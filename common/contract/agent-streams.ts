import type { AgentStreamRequest } from '../agent/agent-stream.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, record, text } from './shapes.ts';

export const agentStreams = family({
  /** Answers once the provider does; its words come on the stream that the request names. */
  startAgentStream: operation<AgentStreamRequest, void>(outside.bridgeOnly, anyRecord()),
  abortAgentStream: operation<{ streamId: string }, { ok: true }>(outside.bridgeOnly, record({ streamId: text })),
  /** Asks the designer, before what would end the agent's work. */
  mayStopAgent: operation<void, boolean>(outside.answers(true)),
});
