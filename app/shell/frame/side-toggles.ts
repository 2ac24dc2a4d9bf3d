import { isPhoneLayout } from '~/ui/phone-width';
import { phonePaneStore, showPhonePane, type PhonePane } from '~/workspace/phone-panes';
import { toggleLeftSide, toggleRightSide } from '~/workspace/shell-state';

const togglePane = (pane: PhonePane): void =>
  showPhonePane(phonePaneStore.get() === pane ? 'main' : pane);

/** Opens or folds the sidebar at the left; on a narrow screen it takes turns with what is written. */
export const pressLeftToggle = (): void =>
  isPhoneLayout() ? togglePane('left') : toggleLeftSide();

export const pressRightToggle = (): void =>
  isPhoneLayout() ? togglePane('right') : toggleRightSide();
