/** What programs are called in the systems that don't name their files, by the file that Windows starts. */
const names: Readonly<Record<string, readonly string[]>> = {
  chrome: ['google-chrome', 'google chrome', 'chromium', 'chromium-browser'],
  msedge: ['microsoft-edge', 'microsoft edge'],
  firefox: ['firefox-esr', 'navigator', 'org.mozilla.firefox'],
  whale: ['naver-whale', 'naver whale'],
  brave: ['brave-browser', 'brave browser'],
  vivaldi: ['vivaldi-stable'],
  code: ['visual studio code', 'code-oss', 'vscodium'],
  idea64: ['jetbrains-idea', 'jetbrains-idea-ce', 'intellij idea', 'intellij idea ce'],
  rider64: ['jetbrains-rider', 'rider'],
  pycharm64: ['jetbrains-pycharm', 'jetbrains-pycharm-ce', 'pycharm', 'pycharm ce'],
  webstorm64: ['jetbrains-webstorm', 'webstorm'],
  sublime_text: ['sublime text', 'subl'],
  zed: ['dev.zed.zed'],
  windowsterminal: [
    ...['gnome-terminal-server', 'gnome-terminal', 'org.gnome.terminal', 'org.gnome.console'],
    ...['konsole', 'org.kde.konsole', 'xfce4-terminal', 'xterm', 'uxterm', 'alacritty', 'kitty'],
    ...['org.wezfurlong.wezterm', 'wezterm', 'ghostty', 'com.mitchellh.ghostty'],
    ...['terminal', 'iterm2', 'iterm', 'warp'],
  ],
  explorer: ['org.gnome.nautilus', 'nautilus', 'org.kde.dolphin', 'dolphin', 'thunar', 'finder'],
  unity: ['unity editor'],
  photoshop: ['adobe photoshop'],
  clipstudiopaint: ['clip studio paint'],
  winword: ['microsoft word'],
  excel: ['microsoft excel'],
  powerpnt: ['microsoft powerpoint'],
  outlook: ['microsoft outlook'],
  teams: ['microsoft teams', 'teams-for-linux'],
  telegram: ['telegramdesktop', 'telegram-desktop', 'org.telegram.desktop'],
  '1password': ['1password 7'],
};

const files = new Map(
  Object.entries(names).flatMap(([file, others]) => others.map((name) => [name, file] as const)),
);

/** The file of a program, such as "code.exe", by what its system calls it: servants know programs by their files. */
export function programFile(name: string): string {
  const plain = name.toLowerCase().replace(/\.exe$/, '');
  return plain && `${files.get(plain) ?? plain}.exe`;
}
