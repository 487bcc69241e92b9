/** The platforms whose libraries the studio recognises when it looks through a project. */
export const USABLE_LIBRARIES: readonly string[] = ['react'];

/** A component library that a project brings along. */
export interface FoundLibrary {
  platformId: string;
  /** The folder of the components, relative to the project; "." is the project itself. */
  componentsFolder: string;
  components: string[];
  /** What `platform.yml` has to say for the studio to use it. */
  lines: string[];
}
