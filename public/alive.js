// A page that failed to start asks for this file to learn whether its server is back.
