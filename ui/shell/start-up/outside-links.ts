/**
 * A link to another site opens in a window of its own, which the desktop shell hands to the system's browser.
 * Without this, a link in any Markdown text would replace the studio.
 */
export function openLinksOutside(): void {
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href]') : null;
    if (!link || event.defaultPrevented || link.target === '_blank' || link.origin === window.location.origin) return;
    event.preventDefault();
    window.open(link.href, '_blank', 'noopener,noreferrer');
  });
}
