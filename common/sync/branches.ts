/** Every cloud project has it, and every other branch is cut from it. */
export const DEFAULT_BRANCH = 'main';
