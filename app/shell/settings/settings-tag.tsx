import { useState } from 'react';

import { Backdrop } from '~/ui/backdrop';
import { lazyScreen } from '~/ui/lazy-screen';

import '../status/rail-tag.css';
import './settings-tag.css';

const SettingsDialog = lazyScreen(() =>
  import('./settings-dialog').then((file) => file.SettingsDialog),
);

/** The rail's way to the settings. */
export function SettingsTag() {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <button
        type="button"
        className="vk-rail-tag"
        data-tag="CFG"
        aria-label="설정"
        aria-haspopup="dialog"
        aria-expanded={open}
        title="설정"
        onPointerEnter={() => void SettingsDialog.preload()}
        onClick={() => setOpen(true)}
      />
      {open && (
        <Backdrop onClose={close}>
          <SettingsDialog onClose={close} />
        </Backdrop>
      )}
    </>
  );
}
