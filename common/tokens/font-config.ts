/** A brand's fonts, as `fonts.json` holds them. The font families themselves are tokens. */
export interface FontConfig {
  /** Stylesheets of hosted fonts. */
  imports: { url: string }[];
  faces: FontFace[];
}

export interface FontFace {
  family: string;
  weight?: string;
  style?: string;
  /** "swap" when left out. */
  display?: string;
  /** Files relative to the brand's directory. */
  sources: { path: string; format?: string }[];
}
