import { listVaultFiles } from '~/grammar/vault-files';

import { readFolder } from './folder-entries';

// Lists the folder that the first message brings, and ends. It says "begun" first; the answer is null when that failed.
addEventListener('message', ({ data }: MessageEvent<FileSystemDirectoryHandle>) => {
  postMessage('begun');
  void listVaultFiles(data, readFolder)
    .catch(() => null)
    .then((files) => {
      postMessage(files);
      close();
    });
});
