/** What a work order keeps of the agent's runs. `at` is ISO 8601, by the interface's clock. */

export interface WorkOrderMessage {
  role: 'user' | 'assistant';
  text: string;
  at: string;
}

export type WorkOrderEvent = { at: string } & WorkOrderStep;

/** One step of a run. */
export type WorkOrderStep =
  | { kind: 'turn_start'; role: 'user'; text: string; imageCount?: number; provider: string; model: string }
  | { kind: 'turn_end'; stopReason?: string }
  | {
      kind: 'usage';
      inputTokens: number;
      outputTokens: number;
      cacheCreationInputTokens?: number;
      cacheReadInputTokens?: number;
      durationMs: number;
    }
  | { kind: 'assistant_text'; text: string }
  | { kind: 'tool_use'; id: string; name: string }
  | {
      kind: 'tool_result';
      id: string;
      name: string;
      result: string;
      isError: boolean;
      durationMs?: number;
      imageCount?: number;
      /** An input that is too long to keep is cut: `{ truncated }`. */
      input?: Record<string, unknown>;
    }
  | { kind: 'questionnaire_presented'; questionCount: number }
  | { kind: 'questionnaire_answered'; status: 'answered' | 'skipped' }
  | { kind: 'error'; message: string }
  | { kind: 'note'; text: string };

/** What the work of an order has made. */
export interface WorkOrderArtifact {
  artifactKind: 'component' | 'recipe';
  artifactName: string;
  /** Empty for a recipe. */
  componentName: string;
  platformId: string;
}

/** A named piece of the agent's work with all that was said and done for it. */
export interface WorkOrder extends Partial<Omit<WorkOrderArtifact, 'artifactKind'>> {
  id: string;
  title: string;
  description?: string;
  /** The screens offer four; any text is kept. */
  status: string;
  /** ISO 8601, by the service's clock. */
  createdAt: string;
  /** The time of the last change of any kind. */
  updatedAt: string;
  externalRef?: ExternalRef;
  artifactKind?: WorkOrderArtifact['artifactKind'];
  /** The provider that answered the last turn. */
  provider?: string;
  model?: string;
  messages: WorkOrderMessage[];
  events: WorkOrderEvent[];
}

/** Where another tool tracks the same work. Without any part it is none. */
export interface ExternalRef {
  system?: string;
  id?: string;
  url?: string;
}

export interface WorkOrderSummary extends Omit<WorkOrder, 'description' | 'messages' | 'events'> {
  /** What is wrong with the order's file, for people. Nothing can be done with the order until that is mended. */
  fault?: string;
}

export type NewWorkOrder = Pick<WorkOrder, 'title' | 'description' | 'externalRef'>;

/** What is left out stays. A blank title does too; any other empty text removes the member. */
export type WorkOrderPatch = Partial<Omit<WorkOrder, 'id' | 'createdAt' | 'updatedAt' | 'messages' | 'events'>>;

export type AuditFormat = 'markdown' | 'json';

export interface AuditExport {
  content: string;
  format: AuditFormat;
  /** Null when it was not to be saved, or the user cancelled. */
  savedTo: string | null;
}

export function summarizeWorkOrder(order: WorkOrder): WorkOrderSummary {
  const { description, messages, events, ...summary } = order;
  return summary;
}

/** What a turn has cost, in the numbers that the log and its export show. */
export function usageFigures(usage: Omit<Extract<WorkOrderStep, { kind: 'usage' }>, 'kind'>) {
  const { inputTokens, outputTokens, cacheCreationInputTokens = 0, cacheReadInputTokens = 0, durationMs } = usage;
  const cached = cacheCreationInputTokens + cacheReadInputTokens;
  const seconds = durationMs / 1000;
  return {
    total: inputTokens + outputTokens + cached,
    cached,
    seconds: seconds.toFixed(1),
    tokensPerSecond: seconds === 0 ? '—' : (outputTokens / seconds).toFixed(1),
  };
}
