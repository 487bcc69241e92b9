import { DEFAULT_OPENAI_BASE_URL } from '../../common/account/settings.ts';
import type { StreamTranslator } from './anthropic-events.ts';
import { type ModelRequest, translateRequestToOpenAI } from './openai-chat.ts';
import { createOpenAIToAnthropicStreamHandler } from './openai-chat-stream.ts';
import { translateRequestToOpenAIResponses } from './openai-responses.ts';
import { createOpenAIResponsesToAnthropicStreamHandler } from './openai-responses-stream.ts';

const OPENAI_HOST = new URL(DEFAULT_OPENAI_BASE_URL).hostname;

/**
 * OpenAI's reasoning models take tools only in the Responses form, which nobody else offers: the host decides, never
 * the model.
 */
export function usesResponsesApi(baseUrl: string): boolean {
  return URL.parse(baseUrl)?.hostname === OPENAI_HOST;
}

export function buildOpenAIRequest(baseUrl: string, request: ModelRequest, model: string) {
  return usesResponsesApi(baseUrl)
    ? { endpoint: '/responses', body: translateRequestToOpenAIResponses(request, model) }
    : { endpoint: '/chat/completions', body: translateRequestToOpenAI(request, model) };
}

/** Reads the answer to a request that was built for the same address. */
export function createOpenAIStreamHandler(baseUrl: string, write: (event: string) => void): StreamTranslator {
  return usesResponsesApi(baseUrl)
    ? createOpenAIResponsesToAnthropicStreamHandler(write)
    : createOpenAIToAnthropicStreamHandler(write);
}
