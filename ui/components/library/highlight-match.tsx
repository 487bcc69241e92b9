/** Marks where the text first holds the needle, which comes in lower case. */
export function HighlightMatch({ text, needle }: { text: string; needle: string }) {
  const start = needle === '' ? -1 : text.toLowerCase().indexOf(needle);
  if (start === -1) return text;
  const end = start + needle.length;
  return (
    <>
      {text.slice(0, start)}
      <mark className="library-sidebar__match">{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  );
}
HighlightMatch.displayName = 'HighlightMatch';
