/** As Storybook and the control plane make ids from names. Empty for a name in another script. */
export function asciiSlug(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}
