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
      /** One that is too long to keep is cut: `{ truncated }`. */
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
