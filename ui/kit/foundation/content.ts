import type { ReactNode } from 'react';

/** Whether React would show anything of it: unlike a plain test for truth, it lets the number 0 pass. */
export function hasContent(content: ReactNode): boolean {
  return content !== undefined && content !== null && typeof content !== 'boolean' && content !== '';
}
