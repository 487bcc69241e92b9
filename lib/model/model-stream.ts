import { needsKey } from '../../common/account/settings.ts';
import type { AgentStreamFrame, AgentStreamRequest } from '../../common/agent/agent-stream.ts';
import { SESSION_ENDED } from '../../common/agent/session-ended.ts';
import type { EventWindow } from '../../common/desktop/desktop-shell.ts';
import { type CommandStreamListener, startPluginAIProviderCommandStream } from '../plugins/command-provider.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { requireAIService } from '../settings/ai-services.ts';
import { getProviderSettings, type ProviderSettings } from '../settings/provider-settings.ts';
import { relayAnswer } from './answer-relay.ts';
import { eventText } from './anthropic-events.ts';
import { ForeignAnswer } from './foreign-answer.ts';
import type { HttpRequest } from './provider-http.ts';
import { routeOf } from './stream-route.ts';

/** The streams under way, from the moment they are asked for: an abort may come before there is a connection. */
const streams = new Map<string, AbortController>();

/**
 * Asks the model of the provider in effect and sends its answer to the window as it comes. Settles once the provider
 * has answered; a failure before that is told by a frame too, unless there was no request.
 */
export async function startAgentStream(
  question: AgentStreamRequest,
  window: EventWindow,
  request?: HttpRequest,
): Promise<void> {
  const { streamId } = question;
  const stopping = new AbortController();
  const { signal } = stopping;
  const release = closeAtQuit(() => stopping.abort());
  streams.set(streamId, stopping);
  const forget = () => {
    release();
    streams.delete(streamId);
  };
  /** Who answers, told behind a whole answer: what it has said is its own from then on. */
  let asked: { to: string } | null = null;
  const send = (frame: AgentStreamFrame) => {
    const tell = (told: AgentStreamFrame) => window.send(`agent:${streamId}`, told);
    if (frame.type === 'error') asked = null;
    if (frame.type === 'done') {
      forget();
      if (asked) tell({ type: 'chunk', data: eventText('answered_by', { from: asked.to }) });
    }
    tell(frame);
  };

  try {
    const settings = await getProviderSettings();
    refuseUnlessReady(settings, question);
    const route = await routeOf(question, settings);
    signal.throwIfAborted();
    asked = route;
    if (route.kind === 'http') await relayAnswer(route, send, { signal, request });
    else {
      await startPluginAIProviderCommandStream(settings.provider, route.body, listenerFor(send), signal);
    }
  } catch (error) {
    forget();
    throw error;
  }
}

function listenerFor(send: (frame: AgentStreamFrame) => void): CommandStreamListener {
  const foreign = new ForeignAnswer();
  let hasFailed = false;
  const fail = (error: string) => {
    hasFailed = true;
    send({ type: 'error', error });
  };
  return {
    onChunk: (piece) => {
      foreign.read(piece);
      send({ type: 'chunk', data: piece });
    },
    onError: fail,
    onDone: () => {
      // A program that asks to sign in first may well call that a success.
      if (foreign.text && !hasFailed) fail(foreign.text);
      send({ type: 'done' });
    },
  };
}

/** Closes the connection, or keeps it from being opened. */
export function abortAgentStream(streamId: string): void {
  streams.get(streamId)?.abort();
  streams.delete(streamId);
}

function refuseUnlessReady(settings: ProviderSettings, question: AgentStreamRequest): void {
  const { provider, model, apiKey } = settings;
  if (!apiKey && needsKey(settings)) {
    if (requireAIService(provider).pays === 'session') throw new Error(SESSION_ENDED);
    throw new Error('No API key configured. Open Settings to add your API key.');
  }
  if (!model) throw new Error('No model selected. Open Settings to choose a model.');
  if (!question.system || !question.messages?.length) throw new Error('system and messages are required');
}
