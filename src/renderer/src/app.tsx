/** The window's root: its frame, and the one screen that is open. */
export function App() {
  return <main />;
}
