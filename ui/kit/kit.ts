import './tokens.css';
import './fonts.css';
import './foundation/foundation.css';

export * from './badge/badge.tsx';
export * from './button/button.tsx';
export * from './checkbox/checkbox.tsx';
export * from './heading/heading.tsx';
export * from './icon/icon.tsx';
export * from './label/label.tsx';
export * from './progress-bar/progress-bar.tsx';
export * from './skeleton/skeleton.tsx';
export * from './spinner/spinner.tsx';
export * from './text-area/text-area.tsx';
export * from './text-input/text-input.tsx';
export * from './toggle/toggle.tsx';
