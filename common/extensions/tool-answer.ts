/** What a tool server has answered. Many give their data in words as well; where one doesn't, the data are the words. */
export function contentOf({ content, structuredContent }: Record<string, unknown>): unknown {
  if (structuredContent === undefined || (Array.isArray(content) && content.length > 0)) return content;
  return [{ type: 'text', text: JSON.stringify(structuredContent) }];
}
