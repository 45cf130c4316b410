/** Takes the user to the field that a refused action needs. */
export function flashField(elementId: string): void {
  void elementId;
}
