export type { WelcomeScreenProps } from './welcome/welcome-props.ts';
export { WelcomeScreen } from './welcome/welcome-screen.tsx';
