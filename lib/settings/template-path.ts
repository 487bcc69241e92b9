import { join } from 'node:path';

const TEMPLATES_DIR = join(import.meta.dirname, '..', '..', 'templates');

/** A file or folder among the templates that ship with the application. */
export function resolveTemplatePath(...segments: string[]): string {
  return join(TEMPLATES_DIR, ...segments);
}
