/**
 * Names each request, so that the same one sent again after a lost answer is recorded once. One that was changed in
 * between is another request.
 */
export function requestIds(): (request: object) => string {
  let content = '';
  let id = '';
  return (request) => {
    const current = JSON.stringify(request);
    if (current !== content) {
      content = current;
      id = newId();
    }
    return id;
  };
}

/** `crypto.randomUUID` is missing where the page comes over the restaurant's network. */
export const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-');
