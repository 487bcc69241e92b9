export interface ProjectMenuProject {
  id: string;
  name: string;
  path: string;
}

/** The projects whose name or path holds the query, whatever its case; an empty query keeps them all. */
export function matchingProjects(projects: ProjectMenuProject[], query: string): ProjectMenuProject[] {
  const wanted = query.trim().toLocaleLowerCase();
  return projects.filter(({ name, path }) => `${name} ${path}`.toLocaleLowerCase().includes(wanted));
}
