// A display of the tests' own, with somebody at its keyboard and mouse.
#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

// Starts a virtual X server as a child process and plays the hands at it through the connection x.
// Open has to succeed first, since the other methods use x unchecked. An object may also be given
// just a connection; server then stays 0 and the destructor stops no process.
class c_Display {
 public:
  // Everything that opens a window from now on opens it here.
  bool Open() {
    int told[2];
    if (pipe(told)) return false;
    server = fork();
    if (!server) {
      // The kernel kills the server when its parent dies, so a test that crashes leaves none
      // behind.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      const std::string where = std::to_string(told[1]);
      // With -displayfd the server picks a free number itself and writes it to the pipe, with a
      // line end, once it can be reached.
      execlp("Xvfb", "Xvfb", "-displayfd", where.c_str(), "-screen", "0", "1280x960x24", "-nolisten", "tcp", nullptr);
      _exit(127);
    }
    // If this side kept the writing end open, the read below would never see the end of the pipe
    // when Xvfb fails to start.
    close(told[1]);
    std::string number;
    for (char c; read(told[0], &c, 1) == 1 && c != '\n';) number += c;
    close(told[0]);
    if (number.empty()) return false;
    setenv("DISPLAY", (":" + number).c_str(), 1);
    x = XOpenDisplay(nullptr);
    return x;
  }
  ~c_Display() {
    if (x) XCloseDisplay(x);
    // After a failed fork server is -1, and kill with -1 would signal every process it may reach.
    if (server > 0) {
      kill(server, SIGTERM);
      waitpid(server, nullptr, 0);
    }
    unsetenv("DISPLAY");
  }

  // What is sent has arrived at every program when these return.
  void Key(KeySym key, bool down) {
    constexpr unsigned long APART_MS = 5;  // a key that comes back sooner counts as held
    XTestFakeKeyEvent(x, XKeysymToKeycode(x, key), down, down ? APART_MS : 0);
    XSync(x, False);
  }
  void Press(KeySym key) {
    Key(key, true);
    Key(key, false);
  }
  void Button(unsigned number, bool down) {
    XTestFakeButtonEvent(x, number, down, 0);
    XSync(x, False);
  }
  void Click(unsigned number = 1) {
    Button(number, true);
    Button(number, false);
  }
  void MoveTo(int to_x, int to_y) {  // in the window
    // The event wants a place on the display: in a window that stands at 240, 180 the point 10, 10
    // becomes 250, 190.
    XWindowAttributes is = {};
    XGetWindowAttributes(x, Shown(), &is);
    XTestFakeMotionEvent(x, -1, is.x + to_x, is.y + to_y, 0);
    XSync(x, False);
  }
  void MoveBy(int right, int down) {
    XTestFakeRelativeMotionEvent(x, right, down, 0);
    XSync(x, False);
  }

  void Focus(bool on) {
    XSetInputFocus(x, on ? Shown() : DefaultRootWindow(x), RevertToNone, CurrentTime);
    XSync(x, False);
  }
  void AskToClose() {  // as a window manager does
    XClientMessageEvent close = {};
    close.type = ClientMessage;
    close.window = Shown();
    close.message_type = XInternAtom(x, "WM_PROTOCOLS", False);
    close.format = 32;
    close.data.l[0] = static_cast<long>(XInternAtom(x, "WM_DELETE_WINDOW", False));
    XSendEvent(x, close.window, False, NoEventMask, reinterpret_cast<XEvent*>(&close));
    XSync(x, False);
  }
  void Rename(KeyCode place, KeySym name) {
    // One name for the key alone and the same one for it with Shift.
    KeySym names[] = {name, name};
    XChangeKeyboardMapping(x, place, 2, names, 1);
    XSync(x, False);
  }

  // The only window there is.
  Window Shown() {
    Window root, parent, *all = nullptr, found = 0;
    unsigned count = 0;
    XQueryTree(x, DefaultRootWindow(x), &root, &parent, &all, &count);
    for (unsigned i = 0; i < count; i++) {
      XWindowAttributes is;
      // XQueryTree lists from the bottom up, so of several fitting windows the topmost wins. With
      // none the result is 0.
      if (XGetWindowAttributes(x, all[i], &is) && is.map_state == IsViewable && is.width > 1) found = all[i];
    }
    if (all) XFree(all);
    return found;
  }
  std::string Title() {
    Atom type = 0;
    int bits = 0;
    unsigned long count = 0, more = 0;
    unsigned char* text = nullptr;
    XGetWindowProperty(x, Shown(), XInternAtom(x, "_NET_WM_NAME", False), 0, 1024, False, AnyPropertyType, &type, &bits,
                       &count, &more, &text);
    const std::string title = text ? reinterpret_cast<const char*>(text) : "";
    if (text) XFree(text);
    return title;
  }
  unsigned long Pixel(int at_x, int at_y) {
    XImage* const image = XGetImage(x, Shown(), at_x, at_y, 1, 1, AllPlanes, ZPixmap);
    if (!image) return 0;
    // Only the three colour bytes are kept. A picture that cannot be had gives 0 above, the same
    // as black.
    const unsigned long colour = XGetPixel(image, 0, 0) & 0xFFFFFF;
    XDestroyImage(image);
    return colour;
  }

  Display* x = nullptr;
  pid_t server = 0;
};
