/** The terms count as accepted when the settings hold this version. It stands in the text of the terms too. */
export const TERMS_VERSION = '2.0';
