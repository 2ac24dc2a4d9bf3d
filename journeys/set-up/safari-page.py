#!/usr/bin/python3
"""A page in Safari's engine for its driver, which has none that keeps what sites store, nor writes Korean."""

import os

import gi

gi.require_version("Gdk", "3.0")
gi.require_version("Gtk", "3.0")
gi.require_version("WebKit2", "4.1")
from gi.repository import Gdk, Gtk, WebKit2  # noqa: E402


class KoreanKeyboard(WebKit2.InputMethodContext):
    """Composes each syllable until the next key ends it."""

    syllable = ""

    def do_filter_key_event(self, event):
        if event.type != Gdk.EventType.KEY_PRESS:
            return False
        self.end_syllable()
        letter = chr(Gdk.keyval_to_unicode(event.keyval))
        if not "가" <= letter <= "힣":
            return False
        self.syllable = letter
        self.emit("preedit-started")
        self.emit("preedit-changed")
        return True

    def do_get_preedit(self):
        return self.syllable, [], len(self.syllable)

    def do_reset(self):
        self.syllable = ""  # The page has kept it.

    def end_syllable(self):
        done, self.syllable = self.syllable, ""
        if done:
            self.emit("committed", done)
            self.emit("preedit-finished")


def open_page(session):
    page = WebKit2.WebView(
        web_context=context, settings=settings, is_controlled_by_automation=True
    )
    page.set_input_method_context(keyboard)
    window = Gtk.Window(default_width=1440, default_height=900)
    window.add(page)
    window.show_all()
    return page


# Safari has them. Here they wait to be switched on.
storage = {"AccessHandle", "FileSystem", "FileSystemWritableStream", "StorageAPI"}
settings = WebKit2.Settings()
features = WebKit2.Settings.get_all_features()
for feature in map(features.get, range(features.get_length())):
    if feature.get_identifier() in storage:
        settings.set_feature_enabled(feature, True)

home = os.environ["VESK_SAFARI_HOME"]
data = WebKit2.WebsiteDataManager(base_data_directory=home, base_cache_directory=home)
context = WebKit2.WebContext(website_data_manager=data)
context.set_automation_allowed(True)
context.connect("automation-started", lambda _, session: session.connect("create-web-view", open_page))
keyboard = KoreanKeyboard()
Gtk.main()
