import type { CanvasModuleFailure } from './protocol.ts';

type Fault = Omit<CanvasModuleFailure, 'importPath'>;

/**
 * Why a file couldn't be loaded. When it, or one that it imports, can't be compiled, the browser names only the file;
 * the server knows more.
 */
export async function explain(error: unknown): Promise<Fault> {
  const message = messageOf(error);
  const [url] = /https?:\/\/\S+$/.exec(message) ?? [];
  if (!url) return { message };
  try {
    const response = await fetch(`/@corvalen-canvas/fault?${new URLSearchParams({ url })}`);
    return ((await response.json()) as Fault | null) ?? { message };
  } catch {
    return { message };
  }
}

export function messageOf(error: unknown): string {
  return (error instanceof Error && error.message) || String(error);
}
