import { isPhoneLayout } from '~/ui/phone-width';
import {
  openFromSide,
  phonePaneStore,
  showPhonePane,
  type PhonePane,
} from '~/workspace/phone-panes';
import { togglePanel, type PanelTabId } from '~/workspace/shell-state';
import { toggleLeftSide, toggleRightSide } from '~/workspace/shown-sides';

const togglePane = (pane: PhonePane): void =>
  showPhonePane(phonePaneStore.get() === pane ? 'main' : pane);

/** Opens or folds the sidebar at the left; on a narrow screen it takes turns with what is written. */
export const pressLeftToggle = (): void =>
  isPhoneLayout() ? togglePane('left') : toggleLeftSide();

export const pressRightToggle = (): void =>
  isPhoneLayout() ? togglePane('right') : toggleRightSide();

/** Opens or shuts the bottom panel, or shows another of its tabs. */
export const pressPanelToggle = (tab?: PanelTabId): void => openFromSide(() => togglePanel(tab));
