/** How long ago a project was opened, in a word or two; empty when that isn't known. */
export function recentTimeAgo(lastOpenedAt: string | null | undefined, now = Date.now()): string {
  const then = Date.parse(lastOpenedAt ?? '');
  if (Number.isNaN(then)) return '';
  const minutes = Math.round((now - then) / 60_000);
  if (minutes < 2) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `${hours}h ago`;
  const days = Math.round(hours / 24);
  return days < 30 ? `${days}d ago` : new Date(then).toLocaleDateString();
}
