console.debug('Kestravon');
