/** What a refresh of the files for those who use the design system's packages has done. */
export interface ConsumerGuidanceResult {
  /** The files that were rewritten, relative to the project's root, with "/". */
  updated: string[];
  /** Sentences for the user. */
  warnings: string[];
  skillPath: string;
}
