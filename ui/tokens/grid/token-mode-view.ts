/** Given while a mode other than the default one is shown: its values either override the default's or follow them. */
export interface TokenModeView {
  mode: string;
  /** Whether the layer varies by mode at all. */
  editable: boolean;
  /** The paths of the tokens that the mode overrides. */
  overridden: ReadonlySet<string>;
}
