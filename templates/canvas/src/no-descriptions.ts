/** Stands for what describes a component's props, where Storybook's own package does that by itself. */
export const argTypesEnhancers = [];
