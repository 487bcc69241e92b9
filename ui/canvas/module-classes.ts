/** Vite writes a class of a CSS module as `_tab_1omkl_3`, of which people know only the middle. */
export const withoutScopes = (selector: string): string =>
  selector.replace(/(?<=\.)_([\w-]+?)_[a-z0-9]{5}_\d+(?![\w-])/g, '$1');
