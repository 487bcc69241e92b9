/** The design system's own voice, as people write it and the agent reads it. */
export interface SystemGuidance {
  /** The version of the document's format. */
  specVersion: number;
  /** What the system is for, who uses it and the feel it aims at. */
  intent?: string;
  principles?: { principle: string; guidance: string }[];
  conventions?: {
    /** The only values that a component's size may take. */
    sizes?: string[];
    events?: string;
    controlled?: string;
    naming?: string;
  };
  /** A component's spec may tighten it, never loosen it. */
  accessibility?: { conformance?: string; focus?: string; announcements?: string };
  decisions?: { decision: string; rationale: string }[];
}

export interface GuidanceReadResult {
  /** Null when there is none, or none that can be read. */
  guidance: SystemGuidance | null;
  /** As the agent gets it, in Markdown. */
  summary: string | null;
  tokenEstimate: number;
  /** Why a file that holds something can't be read, in sentences. */
  fault?: string;
}

/** In the project's root. */
export const SYSTEM_GUIDANCE_FILENAME = 'system-guidance.yaml';

/** Advice, not a limit: the whole document goes into every run of the agent. */
export const GUIDANCE_TOKEN_BUDGET = 1000;
