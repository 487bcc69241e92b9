/** The platforms of a project as the interface sees them. */

export interface PlatformSummary {
  id: string;
  /** The conventions' name, else the id. */
  name: string;
  framework: string;
  initialized: boolean;
  /** Not initialised, yet its components directory holds something. */
  awaitingSetup: boolean;
  /** As the conventions write it, with its trailing hyphen. */
  customElementPrefix: string | null;
}

export interface PlatformList {
  active: string;
  /** In the order in which they are offered. */
  platforms: PlatformSummary[];
  /** In the picker's order; holds the active one always. */
  enabled?: string[];
  /** `corvalen.yml` itself lists the enabled platforms. */
  enabledDeclared: boolean;
}
