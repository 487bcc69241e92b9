/** A brand's fonts, as `fonts.json` holds them. The font families themselves are tokens. */
export interface FontConfig {
  /** Stylesheets of hosted fonts. */
  imports: { url: string }[];
  faces: FontFace[];
}

/** Whether a build failed for want of a font file. Nothing in the tokens mends that. */
export const isFontFault = (error: string): boolean => /Missing font source|Font source path escapes/.test(error);

export interface FontFace {
  family: string;
  weight?: string;
  style?: string;
  /** "swap" when left out. */
  display?: string;
  /** Files relative to the brand's directory. */
  sources: { path: string; format?: string }[];
}
