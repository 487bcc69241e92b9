/** What Corvalen recognises in a folder before it opens it as a project. */
export interface ProjectDirectoryCheck {
  /** The folder holds tokens, platforms or specs. */
  valid: boolean;
  exists: boolean;
  hasTokens: boolean;
  hasPlatforms: boolean;
  hasSpecs: boolean;
  /** The studio can show the project's tokens. */
  hasBrandsJson: boolean;
  /** `corvalen.yml` says where the tokens lie, and they do. */
  tokensConfigured: boolean;
  /** Absolute. */
  tokensDir: string;
  /** Layer ids in cascade order. */
  tokenLayers: string[];
}

/**
 * The tools of a component library take "#" and "%" in its path for parts of an address, and brackets for a pattern:
 * its stories and its package come out broken.
 */
export const hasUnbuildableCharacter = (path: string): boolean => /[#%[\]]/.test(path);
