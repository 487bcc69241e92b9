import { CORVALEN_HOSTED_MODEL, CORVALEN_HOSTED_MODELS, isPluginProvider } from '../../common/account/settings.ts';
import { type AgentStreamRequest, REASONING_EFFORTS } from '../../common/agent/agent-stream.ts';
import type { ModelMessage } from '../../common/agent/model-messages.ts';
import { resolvePluginAIProvider } from '../plugins/ai-providers.ts';
import { requireAIService } from '../settings/ai-services.ts';
import type { ProviderSettings } from '../settings/provider-settings.ts';
import type { AnsweredQuestion } from './answer-relay.ts';
import { withPlainCallIds } from './call-ids.ts';
import { buildOpenAIRequest, createOpenAIStreamHandler } from './openai-form.ts';
import { withPromptCaching } from './prompt-cache.ts';
import { ANTHROPIC_VERSION, endpointOf } from './provider-http.ts';

export type StreamRoute =
  (AnsweredQuestion & { kind: 'http' }) | { kind: 'command'; body: ReturnType<typeof baseBody> };

const DEFAULT_MAX_TOKENS = 16_384;

/** Where a question goes, and what it looks like there. */
export async function routeOf(question: AgentStreamRequest, settings: ProviderSettings): Promise<StreamRoute> {
  const { provider, model, baseUrl, apiKey } = settings;
  const body = baseBody(question, model);
  if (isPluginProvider(provider)) return pluginRoute(provider, body, question.messages);
  const service = requireAIService(provider);
  if (service.form === 'openai') {
    return openAIRoute(baseUrl, { ...body, messages: question.messages }, { authorization: `Bearer ${apiKey}` });
  }
  const messages = withPlainCallIds(body.messages);
  if (service.pays === 'session') {
    return {
      kind: 'http',
      address: endpointOf(baseUrl, '/v1/messages'),
      headers: { authorization: `Bearer ${apiKey}` },
      session: apiKey ?? '',
      body: { ...body, messages, ...hostedChoices(question) },
    };
  }
  return {
    kind: 'http',
    // Whatever address another provider has left in the settings.
    address: endpointOf(service.baseUrl, '/messages'),
    headers: { 'x-api-key': apiKey ?? '', ...ANTHROPIC_VERSION },
    body: { ...body, ...withPromptCaching({ ...question, messages }) },
  };
}

async function pluginRoute(
  id: string,
  body: ReturnType<typeof baseBody>,
  messages: readonly ModelMessage[],
): Promise<StreamRoute> {
  const resolved = await resolvePluginAIProvider(id);
  if (!resolved) throw new Error(`Unknown AI provider "${id}"`);
  const { declaration, baseUrl, headers } = resolved;
  if (declaration.type === 'command') return { kind: 'command', body };
  if (declaration.type === 'openai') return openAIRoute(baseUrl, { ...body, messages }, headers);
  return {
    kind: 'http',
    address: endpointOf(baseUrl, '/messages'),
    headers: { ...headers, ...ANTHROPIC_VERSION },
    body: { ...body, messages: withPlainCallIds(body.messages) },
  };
}

function openAIRoute(
  baseUrl: string,
  { model, ...request }: ReturnType<typeof baseBody>,
  headers: Record<string, string>,
): StreamRoute {
  const { endpoint, body } = buildOpenAIRequest(baseUrl, request, model);
  return {
    kind: 'http',
    address: endpointOf(baseUrl, endpoint),
    headers,
    body,
    translate: (write) => createOpenAIStreamHandler(baseUrl, write, model),
  };
}

function baseBody({ system, messages, tools, max_tokens = DEFAULT_MAX_TOKENS }: AgentStreamRequest, model: string) {
  // What a maker wants back is for nobody else.
  const bare: readonly ModelMessage[] = messages.map(({ role, content }) => ({ role, content }));
  return { model, max_tokens, stream: true, system, messages: bare, tools };
}

/** The hosted service routes by tier, whatever model was stored for another provider. */
function hostedChoices({ model, reasoning_effort: effort }: AgentStreamRequest) {
  return {
    model: CORVALEN_HOSTED_MODELS.find((tier) => tier === model) ?? CORVALEN_HOSTED_MODEL,
    ...(REASONING_EFFORTS.some((known) => known === effort) && { reasoning_effort: effort }),
  };
}
