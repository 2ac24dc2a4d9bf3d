import type { UiIconId } from '~/ui/icon-drawings';
import { iconElement } from '~/ui/icon-element';

/** An element for what the editor draws by itself. */
export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  text = '',
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  made.className = className;
  made.textContent = text;
  return made;
}

/** A button that shows an icon. Pressed, it takes the focus from nobody: the user goes on writing. */
export function iconButton(icon: UiIconId, title: string, run: () => void): HTMLButtonElement {
  const button = element('button', 'vk-button is-icon');
  button.type = 'button';
  button.title = title;
  button.setAttribute('aria-label', title);
  button.append(iconElement(icon));
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', run);
  return button;
}
