/**
 * Fills two lines of the splash page from the address query, falling back to the current year.
 */
const query = new URLSearchParams(location.search);
const version = query.get('v');
const year = query.get('year') ?? String(new Date().getFullYear());

write('version', version ? `Version ${version}` : '');
write('rights', `© ${year} Corvalen. All rights reserved.`);

function write(id: string, text: string): void {
  // An id that is not on the page is skipped.
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}
