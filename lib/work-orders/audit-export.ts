/*
 * Turns a work order into the text of an audit log, and its title and id into a file name. JSON
 * takes the order as it is; Markdown is gathered as one flat list of lines, from the metadata
 * through the description to the events, and joined once at the end. The kind of an event decides
 * its lines, and free text passes through one helper that evens out line breaks.
 */
import {
  type AuditFormat,
  usageFigures,
  type WorkOrder,
  type WorkOrderEvent,
} from '../../common/project/work-orders.ts';

const FENCE = '```';

/**
 * The JSON is a single line and holds the messages too, which the Markdown leaves out.
 */
export function formatAudit(order: WorkOrder, format: AuditFormat): string {
  return format === 'json' ? JSON.stringify(order) : formatAuditMarkdown(order);
}

/**
 * An empty entry becomes a blank line when joined. With events the text therefore ends in a line
 * break; without them it ends right after the notice.
 */
export function formatAuditMarkdown(order: WorkOrder): string {
  const { description, events } = order;
  return [
    ...[`# Work Order: ${order.title}`, '', '## Metadata', '', ...metadata(order), ''],
    ...(description ? ['## Description', '', plain(description), ''] : []),
    ...['## Audit Log', ''],
    ...(events.length > 0
      ? events.flatMap((event) => [`### ${event.at} — ${event.kind}`, '', ...bodyOf(event), ''])
      : ['_No recorded events._']),
  ].join('\n');
}

/** Without the ending. */
export function auditFileName({ id, title }: WorkOrder): string {
  // After the first step the title is plain ASCII, so cutting it at 60 can't split a character.
  // “Q3: Button / Input!” becomes “Q3-Button-Input-”, then loses its last hyphen.
  const safe = title
    .replace(/[^A-Za-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60);
  return `work-order-${safe || 'work-order'}-${id.slice(0, 8)}`;
}

/**
 * The order of the entries is the order in the log. Those with an empty or missing value are
 * dropped at the end, so a value that may be absent needs no check of its own.
 */
function metadata(order: WorkOrder): string[] {
  const { artifactKind, artifactName, externalRef: { system, id, url } = {} } = order;
  // Parts that are missing leave no stray dot: a system and an address without an id give “Jira ·
  // <address>”.
  const reference = [system, id, url && `<${url}>`].filter(Boolean).join(' · ');
  const entries: [name: string, value: string | undefined | false][] = [
    ['ID', `\`${order.id}\``],
    ['Status', order.status],
    ['Created', order.createdAt],
    ['Updated', order.updatedAt],
    ['Artifact', artifactKind && artifactName && `${artifactKind} \`${artifactName}\``],
    ['Component', order.componentName],
    ['Platform', order.platformId],
    ['Provider', order.provider],
    ['Model', order.model],
    ['External Reference', reference],
  ];
  return entries.filter(([, value]) => value).map(([name, value]) => `- **${name}**: ${value}`);
}

/**
 * Gives the lines below the heading of an event, without a blank one at the end: the caller adds
 * it.
 */
function bodyOf(event: WorkOrderEvent): string[] {
  switch (event.kind) {
    case 'turn_start': {
      const { provider, model, imageCount = 0, text } = event;
      return [
        `**User → ${[provider, model].filter(Boolean).join('/')}**`,
        ...(imageCount > 0 ? [`_(attached ${imageCount} image(s))_`] : []),
        '',
        ...fenced(text),
      ];
    }
    case 'turn_end':
      return [`Turn ended${event.stopReason ? ` · stop reason: \`${event.stopReason}\`` : ''}.`];
    case 'usage':
      return usageLines(event);
    case 'assistant_text':
      return ['**Assistant**', '', plain(event.text)];
    case 'tool_use': {
      // Orders from elsewhere may hold one.
      const { input } = event as { input?: unknown };
      const call = `**Tool call**: \`${event.name}\` (id: \`${event.id}\`)`;
      // Compared with undefined, not tested for truth, so an input of null, 0 or false is still
      // shown.
      return input === undefined ? [call] : [call, '', `${FENCE}json`, JSON.stringify(input, null, 2), FENCE];
    }
    case 'tool_result': {
      const { name, id, isError, durationMs, imageCount = 0, result } = event;
      // A duration of 0 is a measurement and shows as “0ms”, while no images and no error leave no
      // note. What remains joins the first line.
      const notes = [
        isError && 'ERROR',
        durationMs !== undefined && `${durationMs}ms`,
        imageCount > 0 && `${imageCount} image(s)`,
      ].filter(Boolean);
      return [[`**Tool result**: \`${name}\` (id: \`${id}\`)`, ...notes].join(' · '), '', ...fenced(result)];
    }
    case 'questionnaire_presented':
      return [`Questionnaire presented with ${event.questionCount} question(s).`];
    case 'questionnaire_answered':
      return [`Questionnaire ${event.status}.`];
    case 'error':
      return [`**Error**: ${plain(event.message)}`];
    case 'note':
      return [plain(event.text)];
    // An event of a kind not listed here keeps its heading and time in the log, with nothing
    // below.
    default:
      return [];
  }
}

/**
 * The cache line appears when something was cached; a count that the event lacks then reads 0.
 */
function usageLines(event: Extract<WorkOrderEvent, { kind: 'usage' }>): string[] {
  const { inputTokens, outputTokens, cacheCreationInputTokens = 0, cacheReadInputTokens = 0 } = event;
  const { total, cached, seconds, tokensPerSecond } = usageFigures(event);
  return [
    `**Usage**: ${total} token(s) · ${inputTokens} in / ${outputTokens} out · ${tokensPerSecond} tok/s · ${seconds}s`,
    ...(cached > 0
      ? [`Cache: ${cacheCreationInputTokens} created / ${cacheReadInputTokens} read input token(s).`]
      : []),
  ];
}

function fenced(text: string): string[] {
  return [FENCE, plain(text), FENCE];
}

/**
 * Takes null and undefined as empty, whatever the type says, since orders are read from files that
 * others may edit. Dropping each carriage return turns Windows line ends into plain ones.
 */
function plain(text: string): string {
  return String(text ?? '').replaceAll('\r', '');
}
