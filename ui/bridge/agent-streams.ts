/*
 * Starts and aborts agent streams through client functions, while their frames arrive separately,
 * over a bridge channel of their own.
 */
import type { AgentStreamFrame } from '../../common/agent/agent-stream.ts';
import { agentStreams } from '../../common/contract/agent-streams.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import { client, nothing } from './client.ts';
import { getBridge } from './shell.ts';

export const startAgentStream = client(agentStreams.startAgentStream);
export const abortAgentStream = client(agentStreams.abortAgentStream, (streamId: string) => ({ streamId }), nothing);
export const mayStopAgent = client(agentStreams.mayStopAgent);

export function onAgentFrame(streamId: string, listener: (frame: AgentStreamFrame) => void): Unsubscribe {
  // The id is part of the channel's name, so a listener gets the frames of its own stream only.
  return getBridge().onStream(`agent:${streamId}`, listener);
}
