/**
 * Keeps the ids of the active and the bound work order in localStorage; a missing entry, the text
 * `null` and a failed read all give null.
 */
export const ACTIVE_WORK_ORDER_KEY = 'corvalen:work-orders:active';
export const BOUND_WORK_ORDER_KEY = 'corvalen:work-orders:bound';

export function readStoredId(key: string): string | null {
  try {
    const id = localStorage.getItem(key);
    return id === 'null' ? null : id;
  } catch {
    return null;
  }
}

export function writeStoredId(key: string, id: string | null): void {
  try {
    if (id === null) localStorage.removeItem(key);
    else localStorage.setItem(key, id);
  } catch {
    // It then holds until the window closes.
  }
}
