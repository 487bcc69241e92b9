import type { AgentStreamRequest } from '../agent/agent-stream.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, record, text } from './shapes.ts';

export const agentStreams = family({
  /** Answers once the provider does; its words come on the stream that the request names. */
  startAgentStream: operation<void>(outside.bridgeOnly).taking(anyRecord<AgentStreamRequest>()),
  abortAgentStream: operation<{ ok: true }>(outside.bridgeOnly).taking(record({ streamId: text })),
  /** Asks the designer, before what would end the agent's work. */
  mayStopAgent: operation<boolean>(outside.answers(true)),
});
