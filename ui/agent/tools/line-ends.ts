/** Models write bare line feeds, whatever the file has. Answers their text with the file's own line ends. */
export function inLineEndsOf(file: string, text: string): string {
  return file.includes('\r\n') ? text.replace(/\r?\n/g, '\r\n') : text;
}
