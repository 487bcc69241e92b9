import type { ReactNode } from 'react';

/** The one sentence of a panel that has nothing to show. */
export function PanelNote({ children }: { children: ReactNode }) {
  return <p className="studio-panel__note">{children}</p>;
}
