/** What a model is told of a DESIGN.md. This door brings no screens along. */
export * from './design-md/design-md-prompts.ts';
