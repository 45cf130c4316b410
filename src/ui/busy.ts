/** The pressed button shows that its work goes on, until it has ended, well or badly. */
export async function busyWhile(button: EventTarget | null, work: () => unknown): Promise<void> {
  const { classList } = button as Element;
  classList.add('busy');
  try {
    await work();
  } finally {
    classList.remove('busy');
  }
}
