// The program behind the command start, which explains its use.
const path = require('node:path');
const {keep} = require('../keep');

const [folder, given = '7480', ...host] = process.argv.slice(2);
keep('The testers\' service', path.join(__dirname, 'serving.js'), (port = given) => [folder, port, ...host]);
