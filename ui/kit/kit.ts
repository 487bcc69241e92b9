import './tokens.css';
import './fonts.css';
import './foundation/foundation.css';
// The rules of the members that others are built from: first, so that a member can adapt its parts.
import './icon/icon.css';
import './label/label.css';
import './heading/heading.css';
import './badge/badge.css';
import './spinner/spinner.css';
import './avatar/avatar.css';
import './button/button.css';
import './text-input/text-input.css';
import './text-area/text-area.css';
import './toggle/toggle.css';
import './progress-bar/progress-bar.css';
import './tooltip/tooltip.css';

export * from './accordion/accordion.tsx';
export * from './action-list/action-list.tsx';
export * from './agent-command-confirmation/agent-command-confirmation.tsx';
export * from './agent-message/agent-message.tsx';
export * from './agent-panel/agent-panel.tsx';
export * from './alert/alert.tsx';
export * from './app-navigation/app-navigation.tsx';
export * from './app-navigation/app-navigation-item.tsx';
export * from './app-toolbar/app-toolbar.tsx';
export * from './arc-burst/arc-burst.tsx';
export * from './avatar/avatar.tsx';
export * from './badge/badge.tsx';
export * from './band/band.tsx';
export * from './blockquote/blockquote.tsx';
export * from './breadcrumbs/breadcrumb-item.tsx';
export * from './breadcrumbs/breadcrumbs.tsx';
export * from './button/button.tsx';
export * from './byline/byline.tsx';
export * from './card/card.tsx';
export * from './charts/bar-chart.tsx';
export * from './charts/chart-bar.tsx';
export type { ChartCategory, ChartSelection, ChartSeries } from './charts/chart-data.ts';
export * from './checkbox/checkbox.tsx';
export * from './component-selector/component-selector.tsx';
export * from './component-selector/component-selector-item.tsx';
export * from './empty-state/empty-state.tsx';
export {
  isPageCovered,
  onEscape,
  useDismissal,
  useEscape,
  useFocusReturn,
  useOutsidePress,
} from './foundation/dropdown.ts';
export { focusableIn } from './foundation/focusable.ts';
export { bringIntoView } from './foundation/into-view.ts';
export { LinkOrButton } from './foundation/link-or-button.tsx';
export { LongList } from './foundation/long-list.tsx';
export { focusPart, isFocusFree, isFocusLost, keepFocusInPlace, useReturnOfFocus } from './foundation/lost-focus.ts';
export { useMoment } from './foundation/moment.ts';
export { useRowKeys } from './foundation/row-keys.ts';
export { useViewWindow } from './foundation/view-window.ts';
export * from './heading/heading.tsx';
export * from './icon/icon.tsx';
export * from './image-comparison/image-comparison.tsx';
export * from './label/label.tsx';
export * from './logo/logo.tsx';
export * from './long-name/long-name.tsx';
export * from './main-navigation/main-navigation.tsx';
export * from './main-navigation/navigation-item.tsx';
export * from './modal/modal.tsx';
export * from './modal/modal-dialog.tsx';
export * from './pagination-item/pagination-item.tsx';
export * from './pane-title/pane-title.tsx';
export * from './plan/plan.tsx';
export * from './plan/plan-step.tsx';
export * from './progress-bar/progress-bar.tsx';
export * from './project-menu/project-menu.tsx';
export * from './project-menu/project-menu-item.tsx';
export * from './prompt-composer/prompt-composer.tsx';
export * from './radio/radio.tsx';
export * from './select/select.tsx';
export * from './side-navigation/side-navigation.tsx';
export * from './side-navigation/side-navigation-item.tsx';
export * from './skeleton/skeleton.tsx';
export * from './spinner/spinner.tsx';
export * from './table/table.tsx';
export * from './table/table-row.tsx';
export type { RichCell, TableColumn, TableSort } from './table/table-rows.ts';
export * from './tabs/tabs.tsx';
export * from './text-area/text-area.tsx';
export * from './text-input/text-input.tsx';
export * from './toggle/toggle.tsx';
export * from './toggle-button/toggle-button.tsx';
export * from './tooltip/tooltip.tsx';
export * from './tree/tree.tsx';
export { type TreeRow, useTreeKeys } from './tree/tree-keys.ts';
export * from './user-menu/user-menu.tsx';
export * from './user-menu/user-menu-content.tsx';
