/** A component library that a project brings along. */
export interface FoundLibrary {
  platformId: string;
  /** The folder of the components, relative to the project; "." is the project itself. */
  componentsFolder: string;
  components: string[];
  /** Each component is a package, in folders that no `platform.yml` can describe together: this is one of them. */
  isOneOfMany?: boolean;
  /** What `platform.yml` has to say for the studio to use it. */
  lines: string[];
  /** What else could be it, the likeliest first. */
  others: { platformId: string; componentsFolder: string; components: number }[];
}

export interface LibrarySearch {
  library: FoundLibrary | null;
  /** What the project's components are written for, where Corvalen has no platform for that. */
  unknownFramework?: string | undefined;
}
