/** What the application menu asks of the interface. */
export interface MenuEvent {
  type: 'start-tour' | 'show-changelog';
}
