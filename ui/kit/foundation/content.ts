import { isValidElement, type ReactElement, type ReactNode } from 'react';

/** Whether React would show anything of it: unlike a plain test for truth, it lets the number 0 pass. */
export function hasContent(content: ReactNode): boolean {
  return content !== undefined && content !== null && typeof content !== 'boolean' && content !== '';
}

/** For members that look at their own parts among the children: `isPart<TabProps>(child, Tab)`. */
export function isPart<Props>(child: ReactNode, part: unknown): child is ReactElement<Props> {
  return isValidElement(child) && child.type === part;
}
