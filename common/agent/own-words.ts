/** Stands between what the designer asked and what the studio adds for the model. */
export const ADDITION = '\n---\n';

/** What a request says in the designer's own words. */
export const ownWords = (request: string): string => request.split(ADDITION, 1)[0] ?? '';
