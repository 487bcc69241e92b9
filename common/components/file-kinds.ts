/** What a file of a library is, as far as its name tells. Which one is a component's own, `platform.yml` says. */

const STORY = /\.(?:stories|story)\.(?:[cm]?[jt]sx?|vue|svelte)$/;
const STYLESHEET = /\.(?:css|s[ac]ss|less)$/;
const SCRIPT = /\.[cm]?[jt]sx?$/;
/** A whole component in one file, which hands on nothing but that. */
const SINGLE_FILE = /\.(?:vue|svelte)$/;
const BESIDE_SOURCE = /\.(?:stories|story|test|spec)\.[^.]+$/;

export const isStory = (path: string): boolean => STORY.test(path);

/** What the stories are called after: "src/Button" of "src/Button.stories.tsx"; null for any other file. */
export const storySubject = (path: string): string | null => (isStory(path) ? path.replace(STORY, '') : null);

/** As "stories" and "__stories__". */
export const isStoryFolder = (name: string): boolean => /^_*stor(ies|y)_*$/i.test(name);

export const isStylesheet = (path: string): boolean => STYLESHEET.test(path);

/** Styles a component, not only its stories. */
export const isStyle = (path: string): boolean => isStylesheet(path) && !BESIDE_SOURCE.test(path);

export const isSingleFile = (path: string): boolean => SINGLE_FILE.test(path);

export const isScript = (path: string): boolean => SCRIPT.test(path);

/** An import can lead to it. */
export const isModule = (path: string): boolean =>
  (isScript(path) || isSingleFile(path)) && !/\.d\.[cm]?ts$/.test(path);

/** A module that may hold a component: neither stories nor tests. */
export const isSource = (path: string): boolean => isModule(path) && !BESIDE_SOURCE.test(path);
