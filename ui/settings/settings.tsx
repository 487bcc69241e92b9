export { AiSetupScreen } from './ai-setup/ai-setup-screen.tsx';
export { SettingsPage } from './settings-page.tsx';
export type { SettingsPageProps } from './settings-section.ts';
