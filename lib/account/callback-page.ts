/** What the system browser shows at the end of a sign-in. Both texts stand in it as they are. */
export function callbackPage(title: string, sentence: string): string {
  return `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${title}</title></head>
<body><h1>${title}</h1><p>${sentence}</p></body>
</html>
`;
}
