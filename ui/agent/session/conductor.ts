import { conductRun } from './conduct-run.ts';
import type { Heard } from './conversation.ts';
import type { CurrentRun } from './current-run.ts';
import { createRunLists } from './run-lists.ts';
import type { RunServices } from './run-services.ts';

export type Conductor = ReturnType<typeof createConductor>;

/** Carries runs out, with what it has read for them from the services. */
export function createConductor(services: RunServices) {
  const lists = createRunLists(services);
  return {
    /** Once, when the studio opens. */
    prepare: lists.readFirst,
    conduct: async (run: CurrentRun): Promise<Heard> => conductRun(run, await lists.refresh(), services),
  };
}
