/*
 * Decides for one question which server or plugin command gets it, with which headers and body.
 * routeOf picks the branch by provider: plugin, OpenAI form, hosted session, or Anthropic's form
 * with a key. Each branch names its target by address or plugin id plus model, and conversationFor
 * uses that name to tell the model's own earlier messages from those of others. HTTP routes may
 * also carry hooks that reword a refused body, and for OpenAI servers the refusals are remembered
 * in a map shared by all routes of the process.
 */
import { CORVALEN_HOSTED_MODEL, CORVALEN_HOSTED_MODELS, isPluginProvider } from '../../common/account/settings.ts';
import { type AgentStreamRequest, REASONING_EFFORTS } from '../../common/agent/agent-stream.ts';
import { errorStatus } from '../../common/agent/error-status.ts';
import type { ModelMessage } from '../../common/agent/model-messages.ts';
import type { Refusal } from '../../common/agent/provider-errors.ts';
import { requirePluginAIProvider } from '../plugins/ai-providers.ts';
import { requireAIService } from '../settings/ai-services.ts';
import { defaultClaude } from '../settings/default-claude.ts';
import type { ProviderSettings } from '../settings/provider-settings.ts';
import type { AnsweredQuestion } from './answer-relay.ts';
import { fetchModels } from './model-list.ts';
import { withoutRefusedFields } from './openai-chat.ts';
import { buildOpenAIRequest, createOpenAIStreamHandler } from './openai-form.ts';
import { conversationFor, plainMessages } from './own-answers.ts';
import { withPromptCaching } from './prompt-cache.ts';
import { ANTHROPIC_VERSION, bearer, endpointOf } from './provider-http.ts';

/** `to` names who is asked, as `from` does in what it answers. */
export type StreamRoute = { to: string } & (
  | (AnsweredQuestion & { kind: 'http' })
  | { kind: 'command'; body: ReturnType<typeof questionTo> }
);

const DEFAULT_MAX_TOKENS = 16_384;

/** Where a question goes, and what it looks like there. */
export async function routeOf(question: AgentStreamRequest, settings: ProviderSettings): Promise<StreamRoute> {
  const { provider, model, hasChosenModel, baseUrl, apiKey } = settings;
  if (isPluginProvider(provider)) return pluginRoute(provider, question, model);
  const service = requireAIService(provider);
  if (service.form === 'openai') return openAIRoute(baseUrl, question, model, bearer(apiKey));
  // The key goes out as a bearer token here and is handed on as the session too. The stored model
  // isn't used: hostedChoices takes it from the question.
  if (service.pays === 'session') {
    const { model: tier, ...effort } = hostedChoices(question);
    return {
      ...anthropicRoute(endpointOf(baseUrl, '/v1/messages'), question, tier, bearer(apiKey), effort),
      session: apiKey ?? '',
    };
  }
  // Whatever address another provider has left in the settings.
  const address = endpointOf(service.baseUrl, '/messages');
  const headers = { 'x-api-key': apiKey ?? '', ...ANTHROPIC_VERSION };
  const route: StreamRoute & AnsweredQuestion = anthropicRoute(address, question, model, headers);
  // Replaces system, messages and tools by their marked copies; model, max_tokens and stream stay
  // as they were.
  route.body = { ...route.body, ...withPromptCaching(route.body) };
  // Only a default may be swapped. A model that the user chose gets no such hook, so its refusal
  // stands.
  if (!hasChosenModel) {
    route.inOtherWords = async (body, refusal) => {
      const changed = await toNewDefault(body, refusal);
      // Comes after the wait, since the default may differ once the models were fetched. The
      // answer's name then fits the model that was asked.
      route.to = modelAt(address, defaultClaude());
      return changed;
    };
  }
  return route;
}

/** For a default model that its maker has retired since this release. */
async function toNewDefault(body: object, { error }: Refusal): Promise<object | null> {
  // Null means that there is nothing else to try: the refusal wasn't a 404, or the default is
  // still the model just refused. A failed fetch isn't an error of its own; the default is
  // compared all the same.
  if (errorStatus(error) !== 404) return null;
  await fetchModels().catch(() => null);
  const model = defaultClaude();
  return 'model' in body && body.model !== model ? { ...body, model } : null;
}

async function pluginRoute(id: string, question: AgentStreamRequest, model: string): Promise<StreamRoute> {
  const { declaration, baseUrl, headers } = await requirePluginAIProvider(id);
  if (declaration.type === 'command') {
    const to = `${id} ${model}`;
    return { kind: 'command', to, body: questionTo(to, question, model) };
  }
  if (declaration.type === 'openai') return openAIRoute(baseUrl, question, model, headers);
  // The version comes last, so it wins over a plugin header of the same name.
  return anthropicRoute(endpointOf(baseUrl, '/messages'), question, model, { ...headers, ...ANTHROPIC_VERSION });
}

function anthropicRoute(
  address: URL,
  question: AgentStreamRequest,
  model: string,
  headers: Record<string, string>,
  more: object = {},
) {
  // The same name goes into the route and into questionTo, so thoughts and call ids are kept for
  // exactly the model that is asked. Fields in `more` replace those of the question.
  const to = modelAt(address, model);
  return { kind: 'http' as const, to, address, headers, body: { ...questionTo(to, question, model), ...more } };
}

/** With what each model has refused fields that it then was asked without: it isn't asked in vain again. */
const refusedFields = new Map<string, Refusal[]>();

function openAIRoute(
  baseUrl: string,
  question: AgentStreamRequest,
  model: string,
  headers: Record<string, string>,
): StreamRoute {
  const to = modelAt(endpointOf(baseUrl, ''), model);
  const { system, tools, max_tokens = DEFAULT_MAX_TOKENS } = question;
  const messages = conversationFor(to, question.messages);
  // Known refusals are applied before the first attempt. Where one changes nothing,
  // withoutRefusedFields gives null and the body so far is kept.
  const known = refusedFields.get(to) ?? [];
  const met: Refusal[] = [];
  const { endpoint, body } = buildOpenAIRequest(baseUrl, { system, messages, tools, max_tokens }, model);
  return {
    kind: 'http',
    to,
    address: endpointOf(baseUrl, endpoint),
    headers,
    body: known.reduce((sent: object, refusal) => withoutRefusedFields(sent, refusal) ?? sent, body),
    inOtherWords(sent, refusal) {
      met.push(refusal);
      return withoutRefusedFields(sent, refusal);
    },
    // Refusals met on the way are stored only here, together with the known ones. If one field was
    // known and a second was refused now, the next route to this target starts without both.
    onTaken: () => void refusedFields.set(to, [...known, ...met]),
    translate: (write) => createOpenAIStreamHandler(baseUrl, write),
  };
}

/** Without what an address may hold of a key. */
const modelAt = ({ origin, pathname }: URL, model: string) => `${origin}${pathname} ${model}`;

function questionTo(to: string, question: AgentStreamRequest, model: string) {
  const { system, messages, tools, max_tokens = DEFAULT_MAX_TOKENS } = question;
  // The order matters: conversationFor needs `from` to tell whose message it is, and plainMessages
  // then strips it along with the maker's fields.
  const taken: readonly ModelMessage[] = plainMessages(conversationFor(to, messages));
  return { model, max_tokens, stream: true, system, messages: taken, tools };
}

/** The hosted service routes by tier, whatever model was stored for another provider. */
function hostedChoices({ model, reasoning_effort: effort }: AgentStreamRequest) {
  // A model that is no hosted tier falls back to the default tier, and an effort outside the known
  // ones is left out of the body.
  return {
    model: CORVALEN_HOSTED_MODELS.find((tier) => tier === model) ?? CORVALEN_HOSTED_MODEL,
    ...(REASONING_EFFORTS.some((known) => known === effort) && { reasoning_effort: effort }),
  };
}
