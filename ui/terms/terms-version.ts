/** The terms count as accepted when the settings hold this version. It stands in the text of the terms too. */
export const TERMS_VERSION = '2.0';

export const PRIVACY_POLICY_URL = 'https://corvalen.app/privacy';
