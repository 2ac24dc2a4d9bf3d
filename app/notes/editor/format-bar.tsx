import './format-bar.css';
import { redo, undo } from '@codemirror/commands';
import type { EditorView } from '@codemirror/view';
import type { KeyboardEvent } from 'react';

import { Icon } from '~/ui/icon';
import { leaveFocus } from '~/ui/leave-focus';

import { formatGroups, type FormatAction } from './format-commands';
import { PageFormatButton } from './page-format';

interface FormatBarProps {
  /** Null until the editor is there. */
  readonly view: EditorView | null;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
}

/** What can be done to the text, above it. */
export function FormatBar({ view, canUndo, canRedo }: FormatBarProps) {
  const groups: readonly (readonly (FormatAction & { disabled?: boolean })[])[] = [
    [
      { icon: 'undo', title: '실행 취소 (Ctrl Z)', run: undo, disabled: !canUndo },
      { icon: 'redo', title: '다시 실행 (Ctrl Y)', run: redo, disabled: !canRedo },
    ],
    ...formatGroups,
  ];
  return (
    <div className="vk-fmt" role="toolbar" aria-label="서식" onKeyDown={moveFocus}>
      {groups.map((actions) => (
        <span key={actions[0]?.icon} className="vk-fmt-group">
          {actions.map(({ icon, title, run, disabled = false }) => (
            <button
              key={icon}
              type="button"
              className="vk-fmt-btn"
              title={title}
              aria-label={title}
              // One stop on the way to the text: the arrow keys lead to the other buttons.
              tabIndex={icon === 'bold' ? 0 : -1}
              disabled={!view || disabled}
              onMouseDown={leaveFocus}
              onClick={() => {
                if (!view) return;
                run(view);
                view.focus();
              }}
            >
              <Icon id={icon} />
            </button>
          ))}
        </span>
      ))}
      <PageFormatButton />
    </div>
  );
}

function moveFocus({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  const step = key === 'ArrowRight' ? 1 : key === 'ArrowLeft' ? -1 : 0;
  if (step === 0) return;
  const buttons = [...currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const at = buttons.findIndex((button) => button === target);
  if (at >= 0) buttons.at((at + step) % buttons.length)?.focus();
}
